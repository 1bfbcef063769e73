import { classNames } from '@kelo/ui'
import { type ComponentProps, type MouseEvent, type PointerEvent, useRef, useState } from 'react'
import { returnFocus } from '../../lib/browser/focusKeeper.ts'
import { nearestCorner, usePillCorner } from './pillCorner.ts'

const DRAG_THRESHOLD_PX = 4

type FloatingCardProps = Pick<
  ComponentProps<'div'>,
  'children' | 'className' | 'style' | 'role' | 'aria-label' | 'onClick'
>

type CardEvent = PointerEvent<HTMLDivElement>

/** Not a control of the card, nor a dialog that its content opened. */
function isOnSurface({ target, currentTarget }: CardEvent): boolean {
  return (
    target instanceof Element &&
    currentTarget.contains(target) &&
    !target.closest('button, a, .overlay')
  )
}

/** Floats in a corner of the window without blocking it, and can be dragged to another corner. */
export function FloatingCard({ className, onClick, ...card }: FloatingCardProps) {
  const [corner, setCorner] = usePillCorner()
  const [press, setPress] = useState<{ x: number; y: number; box: DOMRect } | null>(null)
  // Outlasts the release, so that the click which ends a drag can be told from a plain one.
  const dragged = useRef(false)

  function start(event: CardEvent) {
    dragged.current = false
    if (event.button !== 0 || !isOnSurface(event)) return
    const { clientX: x, clientY: y, currentTarget } = event
    event.preventDefault()
    currentTarget.setPointerCapture(event.pointerId)
    setPress({ x, y, box: currentTarget.getBoundingClientRect() })
  }

  function follow({ clientX, clientY, currentTarget }: CardEvent) {
    if (!press) return
    const [dx, dy] = [clientX - press.x, clientY - press.y]
    dragged.current ||= Math.hypot(dx, dy) >= DRAG_THRESHOLD_PX
    if (dragged.current) currentTarget.style.translate = `${dx}px ${dy}px`
  }

  function letGo({ currentTarget }: CardEvent) {
    currentTarget.style.translate = ''
    setPress(null)
  }

  function drop(event: CardEvent) {
    letGo(event)
    if (!press || !dragged.current) return
    const x = press.box.left + press.box.width / 2 + event.clientX - press.x
    const y = press.box.top + press.box.height / 2 + event.clientY - press.y
    setCorner(nearestCorner(x, y, window.innerWidth, window.innerHeight))
  }

  function click(event: MouseEvent<HTMLDivElement>) {
    if (dragged.current) event.stopPropagation()
    else onClick?.(event)
    dragged.current = false
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: a card is moved by pointer only
    <div
      {...card}
      onFocus={returnFocus}
      className={classNames('dl-card', `dl-corner-${corner}`, press && 'dragging', className)}
      onPointerDown={start}
      onPointerMove={follow}
      onPointerUp={drop}
      onPointerCancel={letGo}
      onClick={click}
    />
  )
}
