/*
 * Draws an SVG ring whose arc covers the share of the first steps that are done, with both numbers
 * in its label. The numbers come from application state through a hook that can also be used
 * alone.
 */
import { useTranslation } from 'react-i18next'
import { doneCount } from '../../state/firstSteps/items.ts'
import { FIRST_STEP_KEYS } from '../../state/firstSteps/sequences.ts'
import { useAppState } from '../../state/useApp.ts'

const RING_SIZE = 20

export function useProgress(): { done: number; total: number } {
  return { done: useAppState(doneCount), total: FIRST_STEP_KEYS.length }
}

export function ProgressRing() {
  const { t } = useTranslation('sidebar')
  const { done, total } = useProgress()
  // Both circles share this geometry. The arc counts in items through pathLength: with a total of
  // 5 and 2 done, a dash of 5 is shifted by 3, so 2 fifths show.
  const circle = { cx: 10, cy: 10, r: 8 }

  return (
    <svg
      role="img"
      className="first-steps-ring"
      width={RING_SIZE}
      height={RING_SIZE}
      viewBox="0 0 20 20"
      aria-label={t('firstSteps.ringLabel', { done, total })}
    >
      <circle {...circle} />
      <circle
        {...circle}
        className="first-steps-arc"
        pathLength={total}
        strokeDasharray={total}
        strokeDashoffset={total - done}
      />
    </svg>
  )
}
