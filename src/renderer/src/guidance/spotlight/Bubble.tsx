import { classNames } from '@kelo/ui'
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { Size } from '../../components/overlay/placement.ts'
import { isSame } from '../../lib/store.ts'
import type { Spot } from '../tracking/follow.ts'
import { placePopover } from './geometry.ts'
import './bubble.css'

interface BubbleProps {
  spot: Spot
  /** A caption lets the pointer through, except on its button. */
  caption?: boolean
  children: ReactNode
  onOk: () => void
  onSkip?: () => void
}

/** The size before any transform, so the entrance's scale does not count. It is known before paint. */
function useNaturalSize() {
  const ref = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState<Size>({ width: 0, height: 0 })
  useLayoutEffect(() => {
    if (!ref.current) return
    const measured = { width: ref.current.offsetWidth, height: ref.current.offsetHeight }
    if (!isSame(measured, size)) setSize(measured)
  })
  return { ref, size }
}

/** What the guidance says, beside the ring. It is announced, and the focus stays where it is. */
export function Bubble({ spot, caption = false, children, onOk, onSkip }: BubbleProps) {
  const { t } = useTranslation('sidebar')
  const { ref, size } = useNaturalSize()
  const view = { width: spot.viewWidth, height: spot.viewHeight }
  const { side, left, top, arrowOffset } = placePopover(spot, size, view)
  const style: CSSProperties & Record<'--arrow', string> = {
    left,
    top,
    '--arrow': `${arrowOffset}px`,
  }

  return (
    <div
      ref={ref}
      role="status"
      aria-live="polite"
      className={classNames('coach-pop', caption && 'coach-caption')}
      data-side={side}
      style={style}
      onMouseDown={(event) => event.preventDefault()}
    >
      <span className="coach-arrow" aria-hidden="true" />
      {children}
      <div className="coach-actions">
        {onSkip && (
          <button type="button" className="btn ghost sm coach-skip" onClick={onSkip}>
            {t('firstSteps.coach.skip')}
          </button>
        )}
        <button type="button" className="btn primary sm coach-ok" onClick={onOk}>
          {t('firstSteps.coach.ok')}
        </button>
      </div>
    </div>
  )
}
