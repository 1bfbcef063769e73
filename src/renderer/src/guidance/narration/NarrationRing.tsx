import { useCallback } from 'react'
import { useTranslation } from 'react-i18next'
import type { NarrationRingTarget } from '../../../../shared/demo/narration.ts'
import { Bubble } from '../spotlight/Bubble.tsx'
import { Spotlight } from '../spotlight/Spotlight.tsx'
import type { Draw } from '../tracking/follow.ts'
import { trackControl } from '../tracking/trackControl.ts'
import { useSpot } from '../tracking/useSpot.ts'

/** The tabs need no words: the narration names them. */
const CAPTION = {
  import: 'firstSteps.coach.import',
  projects: 'firstSteps.coach.projects',
  'tab-transcript': null,
  'tab-summary': null,
} as const

interface NarrationRingProps {
  target: NarrationRingTarget | null
  /** The control was pressed, or the caption's button. Has to keep its identity. */
  onPressed: () => void
}

/** Rings what the narration is talking about. Unlike a step, it asks nothing of the user. */
export function NarrationRing({ target, onPressed }: NarrationRingProps) {
  const { t } = useTranslation('sidebar')
  const track = useCallback(
    (draw: Draw) => (target ? trackControl(target, { draw, onPressed }) : undefined),
    [target, onPressed],
  )
  const spot = useSpot(track)

  if (!target || !spot) return <Spotlight mark={null} />
  const caption = CAPTION[target]
  const bubble = caption && (
    <Bubble caption spot={spot} onOk={onPressed}>
      <p className="coach-text">{t(caption)}</p>
    </Bubble>
  )
  return <Spotlight mark={{ key: target, spot, bubble }} />
}
