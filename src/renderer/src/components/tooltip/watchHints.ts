/*
 * Translates page events into calls on one presenter, which owns the timers and the shown plate.
 * This side remembers what later events need: the last pointer position, the time of the last
 * navigation key and the owner that was pressed. Pointer events start, keep or end hover hints,
 * while focus shows a hint at once if a navigation key came just before. A press, Escape, a resize
 * or a scroll around the owner dismisses the hint.
 */
import { tipOwner } from './owner.ts'
import { createPresenter, type PresenterDeps } from './presenter.ts'

/** Focus counts as the keyboard's only this soon after a navigation key. */
const KEY_FOCUS_MS = 300
const NAV_KEYS = new Set(['Tab', 'ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', 'Home', 'End'])

/**
 * A node contains itself, so equal nodes count as held; null and the window are not nodes and give
 * false.
 */
function holds(container: EventTarget | null | undefined, target: EventTarget | null | undefined) {
  return container instanceof Node && target instanceof Node && container.contains(target)
}

/**
 * Turns the page's pointer, key and focus events into hints, and returns the function that stops.
 * It listens in the capture phase, so no component can hide an event from it, and alters none.
 */
export function watchHints({ render, plate }: Pick<PresenterDeps, 'render' | 'plate'>): () => void {
  let pointer: { x: number; y: number } | null = null
  let lastNavKeyAt = -Infinity
  /** The owner pressed last stays silent until the pointer has left it. */
  let suppressed: Element | null = null

  const tips = createPresenter({
    render,
    plate,
    // A resting pointer sends no events, so the last known coordinates are used to find what now
    // lies beneath it.
    elementUnderPointer: () => pointer && document.elementFromPoint(pointer.x, pointer.y),
  })

  function pointermove(event: PointerEvent) {
    pointer = { x: event.clientX, y: event.clientY }
  }

  function pointerover(event: PointerEvent) {
    pointermove(event)
    if (holds(plate(), event.target)) return tips.cancelGrace()
    const owner = tipOwner(event.target)
    // An owner already waiting is left alone: moving between its children would otherwise restart
    // its 400 ms each time.
    if (!owner || owner === suppressed || owner === tips.pendingOwner()) return
    if (owner === tips.shown()?.owner) tips.cancelGrace()
    else tips.hover(owner)
  }

  function pointerout({ target, relatedTarget: next }: PointerEvent) {
    const shown = tips.shown()
    if (holds(plate(), target)) {
      // Going back from the plate to its owner keeps the hint; going anywhere else hides it at
      // once, with no grace.
      if (!holds(plate(), next) && !holds(shown?.owner, next)) tips.hide({ natural: true })
      return
    }
    const owner = tipOwner(target)
    // Crossing from one child of the owner to another is not leaving it.
    if (!owner || holds(owner, next)) return
    if (owner === suppressed) suppressed = null
    if (owner === tips.pendingOwner()) tips.cancelPending()
    // A hint that came by focus stays when the pointer leaves, and a direct step onto the plate
    // needs no grace.
    if (owner === shown?.owner && shown.origin === 'pointer' && !holds(plate(), next)) {
      tips.startGrace()
    }
  }

  function pointerdown({ target }: PointerEvent) {
    // Taking the plate from under a press would hand the click to whatever lies beneath it.
    if (holds(plate(), target)) return
    // A press outside any owner gives null here, which also ends an earlier silence.
    suppressed = tipOwner(target)
    // A press may focus its target. Forgetting the key stops that focus from passing as the
    // keyboard's, even within 300 ms of a Tab.
    lastNavKeyAt = -Infinity
    tips.hide({ natural: false })
  }

  function keydown({ key }: KeyboardEvent) {
    if (NAV_KEYS.has(key)) lastNavKeyAt = Date.now()
    if (key === 'Escape') tips.hide({ natural: false })
  }

  function focusin({ target }: FocusEvent) {
    if (Date.now() - lastNavKeyAt <= KEY_FOCUS_MS) tips.show(tipOwner(target), 'focus')
  }

  function focusout({ target, relatedTarget: next }: FocusEvent) {
    const shown = tips.shown()
    if (shown?.origin !== 'focus' || tipOwner(target) !== shown.owner) return
    if (!holds(shown.owner, next)) tips.hide({ natural: true })
  }

  function scroll({ target }: Event) {
    // Scrolling moves the owner only if the scrolled element contains it, so other scroll areas
    // leave the hint alone.
    if (holds(target, tips.pendingOwner())) tips.cancelPending()
    if (holds(target, tips.shown()?.owner)) tips.hide({ natural: false })
  }

  function blur({ target }: FocusEvent) {
    // In the capture phase the window also hears the blur of elements inside the page; those
    // targets are nodes, the window is not.
    const windowItself = !(target instanceof Node)
    if (windowItself) tips.hide({ natural: true })
  }

  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  document.addEventListener('pointermove', pointermove, options)
  document.addEventListener('pointerover', pointerover, options)
  document.addEventListener('pointerout', pointerout, options)
  document.addEventListener('pointerdown', pointerdown, options)
  document.addEventListener('keydown', keydown, options)
  document.addEventListener('focusin', focusin, options)
  document.addEventListener('focusout', focusout, options)
  document.addEventListener('scroll', scroll, options)
  window.addEventListener('resize', () => tips.hide({ natural: false }), options)
  window.addEventListener('blur', blur, options)

  return () => {
    listening.abort()
    // Hiding also clears the waiting timer, the grace and the frame loop, so none of them runs on
    // after the listeners are gone.
    tips.hide({ natural: false })
  }
}
