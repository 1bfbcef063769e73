import { classNames } from '@kelo/ui'
import {
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { createPortal } from 'react-dom'
import { onWindow, teardownOf } from '../../lib/teardown.ts'
import { computePopoverPosition, type PlacementPreference } from './computePopoverPosition.ts'
import { useAnchorScroll, useEscape, useOutsidePress } from './dismissal.ts'
import { openModals, subscribeModals } from './modalStack.ts'
import { windowSize } from './placement.ts'
import './anchoredPopover.css'

interface AnchoredPopoverProps {
  /** The popover stands beside it, and gives it the focus on closing. */
  anchor: HTMLElement
  /** May be called more than once before the owner removes the popover. */
  onClose: () => void
  placement?: PlacementPreference
  ariaLabel?: string
  labelledBy?: string
  describedBy?: string
  className: string
  children: ReactNode
}

type Panel = RefObject<HTMLElement | null>

function usePlacement(ref: Panel, anchor: HTMLElement, prefer: PlacementPreference): void {
  useLayoutEffect(() => {
    const panel = ref.current
    if (!panel) return
    const place = () => {
      const [beside, size] = [anchor.getBoundingClientRect(), panel.getBoundingClientRect()]
      const { left, top } = computePopoverPosition(beside, size, windowSize(), prefer)
      Object.assign(panel.style, { left: `${left}px`, top: `${top}px` })
    }
    place()
    const sizes = new ResizeObserver(place)
    sizes.observe(panel)
    return teardownOf(onWindow('resize', place), () => sizes.disconnect())
  }, [ref, anchor, prefer])
}

/** The focus moves without scrolling, which would undo the very scroll that closed the popover. */
function useFocusVisit(ref: Panel, anchor: HTMLElement): void {
  useEffect(() => {
    ref.current?.querySelector<HTMLElement>('button, input')?.focus({ preventScroll: true })
    return () => {
      const isInDialog = openModals().some((modal) => modal.contains(document.activeElement))
      if (!isInDialog) anchor.focus({ preventScroll: true })
    }
  }, [ref, anchor])
}

function useDismissal(ref: Panel, anchor: HTMLElement, onClose: () => void): void {
  useEscape(onClose)
  useAnchorScroll(() => anchor, onClose)
  useOutsidePress(() => [ref.current, anchor], onClose, 'pointerdown')

  const giveWayToDialog = useEffectEvent(() => {
    if (openModals().length > 0) onClose()
  })
  useEffect(() => {
    giveWayToDialog()
    return subscribeModals(() => giveWayToDialog())
  }, [])
}

/** A panel pinned to a block or a button. It traps nothing, and any modal dialog closes it. */
export function AnchoredPopover(props: AnchoredPopoverProps) {
  const { anchor, onClose, placement = 'right', className, children } = props
  const panel = useRef<HTMLDivElement>(null)
  usePlacement(panel, anchor, placement)
  useFocusVisit(panel, anchor)
  useDismissal(panel, anchor, onClose)

  return createPortal(
    <div
      ref={panel}
      role="dialog"
      className={classNames('anchored-popover popup', className)}
      tabIndex={-1}
      aria-label={props.ariaLabel}
      aria-labelledby={props.labelledBy}
      aria-describedby={props.describedBy}
    >
      {children}
    </div>,
    document.body,
  )
}
