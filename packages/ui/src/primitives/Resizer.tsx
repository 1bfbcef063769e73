import { type KeyboardEvent, type MouseEvent, useEffect, useEffectEvent, useState } from 'react'
import { classNames } from '../classNames.ts'

interface Edge {
  /** The edge of the resized panel on which the handle lies. */
  side: 'left' | 'right'
  axis: 'x' | 'y'
}

interface DragHandlers {
  /** Receives the pointer's window coordinate along the axis. */
  onResize: (coordinate: number) => void
  onDragStart?: () => void
  onDragEnd?: () => void
}

interface ResizerProps extends DragHandlers {
  side: Edge['side']
  axis?: Edge['axis']
  value?: number
  min?: number
  max?: number
  onKeyboardResize?: (size: number) => void
  label?: string
  controls?: string
  className?: string
}

const KEY_STEP = 16
const SHIFT_KEY_STEP = 64
const ARROWS: Record<Edge['axis'], Record<string, number>> = {
  x: { ArrowLeft: -1, ArrowRight: 1 },
  y: { ArrowUp: -1, ArrowDown: 1 },
}

/** The size that a key asks for, before it is bounded; null for any other key. */
function requestedSize({ key, shiftKey }: KeyboardEvent, { side, axis }: Edge, size: number) {
  if (key === 'Home') return -Infinity
  if (key === 'End') return Infinity
  const arrow = ARROWS[axis][key]
  if (arrow === undefined) return null
  return size + arrow * (side === 'left' ? -1 : 1) * (shiftKey ? SHIFT_KEY_STEP : KEY_STEP)
}

function useDrag({ side, axis }: Edge, { onResize, onDragStart, onDragEnd }: DragHandlers) {
  const [drag, setDrag] = useState<Edge | null>(null)
  if (drag && (drag.side !== side || drag.axis !== axis)) setDrag(null)

  const started = useEffectEvent(() => onDragStart?.())
  const moved = useEffectEvent(onResize)
  const ended = useEffectEvent(() => onDragEnd?.())

  useEffect(() => {
    if (!drag) return
    started()
    const { style } = document.body
    const { cursor, userSelect } = style
    style.cursor = drag.axis === 'x' ? 'col-resize' : 'row-resize'
    style.userSelect = 'none'

    const move = (event: globalThis.MouseEvent) =>
      moved(drag.axis === 'x' ? event.clientX : event.clientY)
    const release = () => setDrag(null)
    window.addEventListener('mousemove', move)
    window.addEventListener('mouseup', release)
    window.addEventListener('blur', release)
    return () => {
      window.removeEventListener('mousemove', move)
      window.removeEventListener('mouseup', release)
      window.removeEventListener('blur', release)
      Object.assign(style, { cursor, userSelect })
      ended()
    }
  }, [drag])

  return (press: MouseEvent) => {
    if (press.button !== 0) return
    press.preventDefault()
    setDrag({ side, axis })
  }
}

/** The draggable edge of a panel; with a size, bounds and `onKeyboardResize` it also takes keys. */
export function Resizer(props: ResizerProps) {
  const { side, axis = 'x', value, min, max, onKeyboardResize, label, controls, className } = props
  const startDrag = useDrag({ side, axis }, props)

  function resizeByKey(event: KeyboardEvent) {
    if (value === undefined || min === undefined || max === undefined || !onKeyboardResize) return
    const size = requestedSize(event, { side, axis }, value)
    if (size === null) return
    event.preventDefault()
    onKeyboardResize(Math.min(max, Math.max(min, size)))
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a splitter is a control, not a thematic break
    <div
      role="separator"
      className={classNames('resizer', side, className)}
      tabIndex={onKeyboardResize ? 0 : undefined}
      aria-orientation={axis === 'x' ? 'vertical' : 'horizontal'}
      aria-label={label}
      aria-controls={controls}
      aria-valuenow={value}
      aria-valuemin={min}
      aria-valuemax={max}
      onMouseDown={startDrag}
      onKeyDown={resizeByKey}
    />
  )
}
