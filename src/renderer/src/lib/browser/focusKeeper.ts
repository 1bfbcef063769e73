import type { Unsubscribe } from '../../../../shared/listeners.ts'

const FOCUSABLE = 'button, [href], input, select, textarea, [tabindex], [contenteditable="true"]'
const REGIONS = 'main, aside, [role="dialog"]'

/** Whether the element shows, on a screen that nothing covers. */
const isReachable = (element: Element): boolean =>
  element.isConnected &&
  !element.closest('[inert], [hidden]') &&
  // jsdom has no layout.
  (element.checkVisibility?.() ?? true)

const canTakeFocus = (element: Element): element is HTMLElement =>
  element instanceof HTMLElement &&
  element !== document.body &&
  !element.matches(':disabled') &&
  isReachable(element)

/** The elements inside `scope` that Tab stops at, in document order. */
export function tabStops(scope: Element): HTMLElement[] {
  return [...scope.querySelectorAll(FOCUSABLE)]
    .filter(canTakeFocus)
    .filter((element) => !element.matches('[tabindex="-1"]'))
}

interface Place {
  /**
   * What the element lay in, from the inside out, as far as its region. A screen is left out: once
   * everything in it has been replaced, it is another one.
   */
  ancestors: Element[]
  /** The region's controls, in document order. */
  controls: Element[]
  /** What the screen was called. */
  screen?: string | undefined
}

/** Where each element stood when it last got the focus. */
const places = new WeakMap<Element, Place>()

/** What had the focus before each dialog or popover. */
const openers = new WeakMap<Element, Element>()

let lastFocused: Element | null = null

const screenName = () => document.querySelector('main h1')?.textContent

function remember(element: Element): void {
  lastFocused = element
  const region = element.closest(REGIONS)
  if (!region) return
  const ancestors: Element[] = []
  for (let at = element; at !== region && at.parentElement; at = at.parentElement) {
    if (at.parentElement.localName !== 'main') ancestors.push(at.parentElement)
  }
  const controls = [...region.querySelectorAll(FOCUSABLE)]
  places.set(element, { ancestors, controls, screen: screenName() })
}

/** The focused element, or the one that had the focus until it was disabled or removed. */
export function focusHolder(): Element | null {
  const { activeElement } = document
  return activeElement === document.body ? lastFocused : activeElement
}

/**
 * Whether the user has a text field in hand, be it behind another program. Another screen would take
 * it away, or change what the agent is being asked about.
 */
export function isTyping(): boolean {
  return document.activeElement?.matches('input, textarea, [contenteditable="true"]') ?? false
}

export function rememberOpener(popup: Element, opener: Element | null): void {
  if (opener && !popup.contains(opener)) openers.set(popup, opener)
}

/** What now stands where the element stood, or else the last control before that. */
function neighbourOf(element: Element): HTMLElement | undefined {
  const { ancestors, controls } = places.get(element) ?? { ancestors: [], controls: [] }
  const before = controls.slice(0, controls.indexOf(element)).findLast(canTakeFocus)
  const isAfter = (stop: Element) =>
    !before || before.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING
  const stops = ancestors
    .filter(isReachable)
    .map(tabStops)
    .find(({ length }) => length > 0)
  return stops?.find(isAfter) ?? stops?.at(-1)
}

function screenHeading(): HTMLElement | undefined {
  // In a narrow window the agent covers the screen.
  const screen = [...document.querySelectorAll<HTMLElement>('main, .agent-rail')].find(isReachable)
  const heading = screen?.querySelector('h1') ?? screen
  if (heading) heading.tabIndex = -1
  return heading
}

/** A panel over the screen closes for what its control has led to, and not only for its opener. */
function hasLedElsewhere(panel: Element, control: Element): boolean {
  const place = places.get(control)
  return panel.matches(REGIONS) && place !== undefined && place.screen !== screenName()
}

/** What the user goes on with after the element has gone, or the element itself if it is back. */
function heirOf(element: Element): HTMLElement | undefined {
  // A screen stands in for a control until one has had the focus.
  if (canTakeFocus(element) && element.matches(FOCUSABLE)) return element
  for (let gone: Element | null = element; gone && !isReachable(gone); gone = gone.parentElement) {
    const opener = openers.get(gone)
    if (opener) return heirOf(opener)
    const named = gone instanceof HTMLElement && gone.dataset.focusHeir
    const heir = named && [...document.querySelectorAll(named)].findLast(canTakeFocus)
    if (heir && !hasLedElsewhere(gone, element)) return heir
  }
  return neighbourOf(element) ?? screenHeading()
}

/** Gives the focus to whatever follows on an element that has gone, unless something else has it. */
export function passFocusOn(element: Element): void {
  const { activeElement } = document
  if (activeElement !== document.body && !element.contains(activeElement)) return
  heirOf(element)?.focus({ preventScroll: true })
}

/**
 * The browser drops the focus when the focused control is disabled, hidden or removed. This hands it
 * on to
 * - the element that had the focus before, if a dialog or popover has closed;
 * - what a control or panel names in `data-focus-heir`, of several the last that can take it;
 * - the control that now stands in its place;
 * - the heading of the screen.
 */
export function keepFocus(): Unsubscribe {
  let frame = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let isPending = false
  /** The control went away, as opposed to one that the user has left for no other. */
  let isLost = false

  function restore(): void {
    isPending = false
    if (!lastFocused || document.activeElement !== document.body) return
    isLost = false
    passFocusOn(lastFocused)
  }

  function check(): void {
    // Until something has had the focus, only a new screen takes it.
    lastFocused ??= document.querySelector('main[data-screen]')
    if (isPending || !lastFocused || document.activeElement !== document.body) return
    isLost ||= !canTakeFocus(lastFocused)
    if (!isLost) return
    isPending = true
    // What takes the control's place may claim the focus itself, and does so once it is drawn.
    frame = requestAnimationFrame(() => {
      timer = setTimeout(restore)
    })
  }

  function noteFocus({ target }: FocusEvent): void {
    isLost = false
    if (target instanceof Element) remember(target)
  }

  const observer = new MutationObserver(check)
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    attributeFilter: ['disabled', 'hidden', 'inert'],
  })
  document.addEventListener('focusin', noteFocus)
  // A control that is hidden loses the focus only when the browser next draws.
  document.addEventListener('focusout', check)

  return () => {
    observer.disconnect()
    document.removeEventListener('focusin', noteFocus)
    document.removeEventListener('focusout', check)
    cancelAnimationFrame(frame)
    clearTimeout(timer)
    lastFocused = null
  }
}
