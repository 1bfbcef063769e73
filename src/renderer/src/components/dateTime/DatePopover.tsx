import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { onWindow } from '../../lib/teardown.ts'
import { useAnchorScroll, useEscape, useOutsidePress, usePageEvent } from '../overlay/dismissal.ts'
import { trapTab } from '../overlay/focus.ts'
import { isTopModal, registerModal } from '../overlay/modalStack.ts'
import { keepInside, WINDOW_MARGIN, windowSize } from '../overlay/placement.ts'

const GAP = 8
const MAX_WINDOW_SHARE = 0.7

interface DatePopoverProps {
  label: string
  triggerRef: RefObject<HTMLElement | null>
  onClose: () => void
  children: ReactNode
}

/** Always downward. Where the window ends too soon, the popover scrolls. */
function hangBelow(popover: HTMLElement | null, trigger: HTMLElement | null): void {
  if (!popover || !trigger) return
  const { bottom, right } = trigger.getBoundingClientRect()
  const { width, height } = windowSize()
  const top = bottom + GAP
  popover.style.top = `${top}px`
  popover.style.left = `${keepInside(right - popover.offsetWidth, popover.offsetWidth, width)}px`
  popover.style.maxHeight = `${Math.min(height * MAX_WINDOW_SHARE, height - WINDOW_MARGIN - top)}px`
}

/** Fixed to the window, since the dialog around the field would cut it off. */
export function DatePopover({ label, triggerRef, onClose, children }: DatePopoverProps) {
  const popover = useRef<HTMLDivElement>(null)
  const place = () => hangBelow(popover.current, triggerRef.current)

  useLayoutEffect(() => (popover.current ? registerModal(popover.current) : undefined), [])
  useLayoutEffect(place)
  useEffect(() => onWindow('resize', place))
  useAnchorScroll(() => triggerRef.current, place)

  useEscape(onClose)
  useOutsidePress(() => [popover.current, triggerRef.current], onClose)
  // The dialog beneath is not the topmost one meanwhile, so its own hold on Tab is off.
  usePageEvent('keydown', (event) => {
    if (event.key !== 'Tab' || !popover.current || !isTopModal(popover.current)) return
    const dialog = triggerRef.current?.closest<HTMLElement>('[aria-modal="true"]')
    if (dialog) trapTab(event, dialog)
  })

  return (
    <div ref={popover} role="dialog" className="popup date-popover" aria-label={label}>
      {children}
    </div>
  )
}
