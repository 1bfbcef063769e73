/*
 * Renders a panel into the page's body and keeps it next to an anchor element. Its position comes
 * from a layout effect, so it is set before the browser paints, and it is worked out again when
 * the window or the panel changes size. Escape, a dialog opened later, a scroll that moves the
 * anchor and a press outside do no more than call `onClose`; the panel stays until the owner stops
 * rendering it.
 */
import { classNames } from '@kelo/ui'
import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { onWindow, teardownOf } from '../../lib/teardown.ts'
import { computePopoverPosition, type PlacementPreference } from './computePopoverPosition.ts'
import { useAnchorScroll, useDialogOver, useEscape, useOutsidePress } from './dismissal.ts'
import { useFocusScope } from './focus.ts'
import { windowSize } from './placement.ts'
import './anchoredPopover.css'

interface AnchoredPopoverProps {
  /** The popover stands beside it. */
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

function usePlacement(
  ref: RefObject<HTMLElement | null>,
  anchor: HTMLElement,
  prefer: PlacementPreference,
): void {
  useLayoutEffect(() => {
    const panel = ref.current
    if (!panel) return
    const place = () => {
      const [beside, size] = [anchor.getBoundingClientRect(), panel.getBoundingClientRect()]
      const { left, top } = computePopoverPosition(beside, size, windowSize(), prefer)
      Object.assign(panel.style, { left: `${left}px`, top: `${top}px` })
    }
    place()
    // Content that grows or shrinks changes which side has room, and no window resize reports
    // that.
    const sizes = new ResizeObserver(place)
    sizes.observe(panel)
    return teardownOf(onWindow('resize', place), () => sizes.disconnect())
  }, [ref, anchor, prefer])
}

/** A panel pinned to a block or a button. It traps nothing, and any modal dialog closes it. */
export function AnchoredPopover(props: AnchoredPopoverProps) {
  const { anchor, onClose, placement = 'right', className, children } = props
  const panel = useRef<HTMLDivElement>(null)
  usePlacement(panel, anchor, placement)
  useFocusScope(panel)
  useEscape(onClose)
  useDialogOver(onClose)
  useAnchorScroll(() => anchor, onClose)
  // The anchor counts as inside, so a press on it is left to the anchor's own handlers. The
  // elements are looked up at each press, because the ref is still empty during the first render.
  useOutsidePress(() => [panel.current, anchor], onClose, 'pointerdown')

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
