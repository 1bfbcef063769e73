import { createNameCheck, type Hint, hintOf, tipOwner } from './owner.ts'
import { positionPlate } from './position.ts'

const SHOW_DELAY_MS = 400
/** For this long after a natural hide, the next plate shows at once. */
const WARM_MS = 500
/** The time the pointer has to cross the gap between an owner and its plate. */
const GRACE_MS = 100

type Origin = 'pointer' | 'focus'
type Timer = ReturnType<typeof setTimeout>

export interface ShownTip extends Hint {
  owner: Element
  origin: Origin
  anim: boolean
}

export interface PresenterDeps {
  render: (tip: ShownTip | null) => void
  plate: () => HTMLElement | null
  elementUnderPointer: () => Element | null
}

/** Decides when the one plate is up, and keeps it true to its owner from frame to frame. */
export function createPresenter({ render, plate, elementUnderPointer }: PresenterDeps) {
  const checkName = import.meta.env.DEV ? createNameCheck() : undefined
  let shown: ShownTip | null = null
  let pending: { owner: Element; timer: Timer } | null = null
  let grace: Timer | undefined
  let frame = 0
  let lastHiddenAt = -Infinity

  const isWarm = () => shown !== null || Date.now() - lastHiddenAt < WARM_MS
  const cancelGrace = () => clearTimeout(grace)

  function cancelPending() {
    clearTimeout(pending?.timer)
    pending = null
  }

  function replace(tip: ShownTip | null) {
    cancelPending()
    cancelGrace()
    cancelAnimationFrame(frame)
    if (tip) frame = requestAnimationFrame(tick)
    if (tip !== shown) render(tip)
    shown = tip
  }

  /** An owner with nothing to show changes nothing, so a running grace still ends the old plate. */
  function show(owner: Element | null, origin: Origin) {
    const hint = owner && hintOf(owner)
    if (!owner || !hint) return
    checkName?.(owner)
    replace({ ...hint, owner, origin, anim: !isWarm() })
  }

  /** A natural hide is the user moving on, perhaps to the next hint; the others are dismissals. */
  function hide({ natural }: { natural: boolean }) {
    if (shown && natural) lastHiddenAt = Date.now()
    replace(null)
  }

  /** A component may replace its element under a resting pointer or focus. */
  function ownerOrSuccessor(owner: Element, origin: Origin): Element | null {
    if (owner.isConnected) return owner
    return tipOwner(origin === 'focus' ? document.activeElement : elementUnderPointer())
  }

  function tick() {
    if (!shown) return
    const owner = ownerOrSuccessor(shown.owner, shown.origin)
    const hint = owner && hintOf(owner)
    if (!owner || !hint) return hide({ natural: false })
    if (owner !== shown.owner || hint.text !== shown.text || hint.kbd !== shown.kbd) {
      shown = { ...shown, ...hint, owner }
      render(shown)
    }
    const element = plate()
    if (element) positionPlate(element, owner)
    frame = requestAnimationFrame(tick)
  }

  function hover(owner: Element) {
    cancelPending()
    if (isWarm()) return show(owner, 'pointer')
    const timer = setTimeout(() => {
      pending = null
      show(ownerOrSuccessor(owner, 'pointer'), 'pointer')
    }, SHOW_DELAY_MS)
    pending = { owner, timer }
  }

  function startGrace() {
    cancelGrace()
    grace = setTimeout(() => hide({ natural: true }), GRACE_MS)
  }

  return {
    shown: () => shown,
    pendingOwner: () => pending?.owner,
    show,
    hide,
    hover,
    cancelPending,
    startGrace,
    cancelGrace,
  }
}
