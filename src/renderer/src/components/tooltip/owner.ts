export interface Hint {
  text: string
  kbd: string | null
}

/** The nearest element, from `target` upwards, that declares a hint. */
export function tipOwner(target: EventTarget | null): Element | null {
  return target instanceof Element ? target.closest('[data-tip]') : null
}

/** An area that merely scrolls does not count: the element must be styled to cut its text. */
function cutsText(element: Element): boolean {
  const style = getComputedStyle(element)
  const clamp = style.getPropertyValue('-webkit-line-clamp')
  const canCut = style.textOverflow === 'ellipsis' || (clamp !== '' && clamp !== 'none')
  return (
    canCut &&
    (element.scrollWidth > element.clientWidth || element.scrollHeight > element.clientHeight)
  )
}

function isClipped(owner: Element): boolean {
  return [owner, ...owner.querySelectorAll('*')].some(cutsText)
}

/** What the owner has to show at this moment, if anything. */
export function hintOf(owner: Element): Hint | null {
  const text = owner.getAttribute('data-tip')
  if (!text || (owner.hasAttribute('data-tip-clip') && !isClipped(owner))) return null
  return { text, kbd: owner.getAttribute('data-tip-kbd') }
}

function nameProblem(owner: Element): string | null {
  const label = owner.getAttribute('aria-label')
  const text = owner.textContent.trim()
  if (!label && !text && !owner.hasAttribute('aria-labelledby')) {
    return 'has no accessible name (use tipLabel)'
  }
  if (label && text && label !== text) {
    return `aria-label "${label}" overrides its visible text "${text}"`
  }
  return null
}

/** A development aid: warns, once per element, of an owner that screen readers would misname. */
export function createNameCheck(): (owner: Element) => void {
  const warned = new WeakSet<Element>()
  return (owner) => {
    const problem = nameProblem(owner)
    if (!problem || warned.has(owner)) return
    warned.add(owner)
    console.warn(`[TooltipLayer] tooltip owner ${problem}`, owner)
  }
}
