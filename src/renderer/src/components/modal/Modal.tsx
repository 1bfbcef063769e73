import {
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { useScreenBeneath } from '../overlay/dismissal.ts'
import { trapTab, useFocusScope } from '../overlay/focus.ts'
import { isTopModal, registerModal } from '../overlay/modalStack.ts'

interface ModalProps {
  /** Asked on Escape and on a backdrop gesture. The caller closes the dialog by not rendering it. */
  onClose: () => void
  children: ReactNode
  className?: string
  labelledBy?: string
  /** Takes the focus on opening, in place of the first control. */
  initialFocusRef?: RefObject<HTMLElement | null>
  /** Its message, which is read out after its name. */
  describedBy?: string
  /** The application opened this dialog by itself; it is not counted among the user's. */
  automatic?: boolean
  /** It is put aside, and not closed, as a screen opens beneath it. */
  isPutAside?: boolean
}

/**
 * A press and a release of one pointer, both on the backdrop of the topmost dialog; a drag out of the
 * card is none, and neither is a press that closes a pop-up.
 */
function useBackdropGesture(card: RefObject<HTMLElement | null>, onGesture: () => void) {
  const pressedPointer = useRef<number | null>(null)
  const onBackdrop = (event: MouseEvent) => event.target === event.currentTarget
  return {
    onPointerDown(event: PointerEvent) {
      const isTopmost = card.current !== null && isTopModal(card.current)
      pressedPointer.current = isTopmost && onBackdrop(event) ? event.pointerId : null
    },
    onMouseDown(event: MouseEvent) {
      if (!onBackdrop(event)) return
      // Left alone, the press would focus whatever the dialog is rendered in, such as another dialog.
      event.preventDefault()
      card.current?.focus({ preventScroll: true })
    },
    onPointerCancel() {
      pressedPointer.current = null
    },
    onPointerUp(event: PointerEvent) {
      const complete = pressedPointer.current === event.pointerId && onBackdrop(event)
      pressedPointer.current = null
      if (complete) onGesture()
    },
  }
}

/** The dialog that takes the keys is the one on top, wherever on the page the others are rendered. */
function raise(overlay: HTMLElement | null): void {
  const others = [...document.querySelectorAll('.overlay')].filter((other) => other !== overlay)
  const levels = others.map((other) => Number(getComputedStyle(other).zIndex))
  if (overlay && levels.length > 0) overlay.style.zIndex = String(Math.max(...levels) + 1)
}

/** The frame of every modal dialog. Of several open ones, only the topmost responds. */
export function Modal(props: ModalProps) {
  const { onClose, children, className, labelledBy, describedBy, automatic = false } = props
  const card = useRef<HTMLDivElement>(null)
  const cardIfTopmost = () => (card.current && isTopModal(card.current) ? card.current : null)

  useLayoutEffect(() => {
    if (!card.current) return
    raise(card.current.parentElement)
    return registerModal(card.current, automatic)
  }, [automatic])
  useFocusScope(card, props.initialFocusRef)
  useScreenBeneath(() => automatic || props.isPutAside || onClose())

  const backdropGesture = useBackdropGesture(card, onClose)

  function handleKey(event: KeyboardEvent) {
    const topmost = cardIfTopmost()
    if (!topmost || event.isComposing) return
    if (event.key === 'Tab') trapTab(event, topmost)
    if (event.key !== 'Escape') return
    event.stopImmediatePropagation()
    onClose()
  }

  // The focus falls to the body when the control that had it is disabled or removed.
  useBodyKeys(handleKey)

  return (
    <div className="overlay" {...backdropGesture}>
      <div
        ref={card}
        role="dialog"
        className={className}
        tabIndex={-1}
        aria-modal="true"
        aria-labelledby={labelledBy}
        aria-describedby={describedBy}
        onClick={(event) => event.stopPropagation()}
        onKeyDown={(event) => {
          if (event.key === 'Escape' && cardIfTopmost()) event.stopPropagation()
          handleKey(event.nativeEvent)
        }}
      >
        {children}
      </div>
    </div>
  )
}

/** Keys pressed while no element has the focus, once the pop-ups have had their turn. */
function useBodyKeys(listener: (event: KeyboardEvent) => void): void {
  const latest = useEffectEvent(listener)
  useEffect(() => {
    const listen = (event: KeyboardEvent) => {
      if (event.target === document.body) latest(event)
    }
    document.addEventListener('keydown', listen)
    return () => document.removeEventListener('keydown', listen)
  }, [])
}
