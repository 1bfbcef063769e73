import { classNames } from '@kelo/ui'
import { type CSSProperties, type ReactNode, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import type { Spot } from '../tracking/follow.ts'
import './spotlight.css'

/** As long as the fade in the style sheet. */
const EXIT_MS = 120
const PING_PX = 8

interface Mark {
  /** A mark with another key enters anew. A ring never glides from one control to the next. */
  key: string
  spot: Spot
  aboveModal?: boolean
  bubble?: ReactNode
}

/** Capped in pixels too, so that the ping around a wide card does not balloon sideways. */
const pingScale = (size: number) => Math.min(1.12, 1 + (2 * PING_PX) / Math.max(size, 1))

function Ring({ spot }: { spot: Spot }) {
  const { left, top, radius } = spot
  const width = spot.right - left
  const height = spot.bottom - top
  const box = { left, top, width, height, borderRadius: radius }
  const ping: CSSProperties & Record<'--ping-scale', string> = {
    '--ping-scale': `${pingScale(width)} ${pingScale(height)}`,
  }

  return (
    <>
      <div className="coach-scrim" style={box} aria-hidden="true" />
      <div className="coach-ring" style={box} aria-hidden="true">
        <div className="coach-glow" />
        <div className="coach-ping" style={ping} />
      </div>
    </>
  )
}

/** The mark that was drawn before this one, for as long as it takes to fade. */
function useLeaving(mark: Mark | null): Mark | null {
  const [last, setLast] = useState(mark)
  const [leaving, setLeaving] = useState<Mark | null>(null)
  if (last !== mark) {
    setLast(mark)
    if (last && last.key !== mark?.key) setLeaving(last)
  }

  useEffect(() => {
    if (!leaving) return
    const timer = setTimeout(() => setLeaving(null), EXIT_MS)
    return () => clearTimeout(timer)
  }, [leaving])

  return leaving?.key === mark?.key ? null : leaving
}

/** Dims the window around one control and rings it. Only a bubble ever takes a click. */
export function Spotlight({ mark }: { mark: Mark | null }) {
  const leaving = useLeaving(mark)
  const layers = [leaving, mark].map(
    (each) =>
      each && (
        <div
          key={each.key}
          className={classNames('coach-layer', each.aboveModal && 'coach-top')}
          inert={each === leaving}
        >
          <Ring spot={each.spot} />
          {each.bubble}
        </div>
      ),
  )
  return createPortal(layers, document.body)
}
