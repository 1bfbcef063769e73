/*
 * Shows the current step of a guided sequence as a ring and a bubble at the step's control. State
 * names the step, tracking the control yields a spot, and the spot places both. Presses and losses
 * of the control go back to state through the actions, which in turn changes the step drawn here.
 */
import { memo, useCallback } from 'react'
import { useTranslation } from 'react-i18next'
import type { TextKeyOf } from '../../i18n/i18n.ts'
import { type CoachKey, STEPS, shownStep } from '../../state/firstSteps/sequences.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { Bubble } from '../spotlight/Bubble.tsx'
import { Spotlight } from '../spotlight/Spotlight.tsx'
import type { Draw, Spot } from '../tracking/follow.ts'
import { useSpot } from '../tracking/useSpot.ts'
import { trackStep } from './trackStep.ts'

/**
 * The satisfies clause makes a step without a text, or with an unknown text key, a type error,
 * while the literal keys stay exact for the translation call.
 */
const TEXT_KEY = {
  demo: 'firstSteps.coach.demo',
  'demo-play': 'firstSteps.coach.demoPlay',
  agent: 'firstSteps.coach.agent',
  'agent-questions': 'firstSteps.coach.agentQuestions',
  record: 'firstSteps.coach.record',
  'record-stop': 'firstSteps.coach.recordStop',
  calendar: 'firstSteps.coach.calendar',
  'calendar-menu': 'firstSteps.coach.calendarMenu',
  support: 'firstSteps.coach.support',
  'support-more': 'firstSteps.coach.supportMore',
  'support-contacts': 'firstSteps.coach.supportContacts',
  templates: 'firstSteps.coach.templates',
  'templates-settings': 'firstSteps.coach.templatesSettings',
  'templates-tab': 'firstSteps.coach.templatesTab',
  search: 'firstSteps.coach.search',
  import: 'firstSteps.coach.import',
} as const satisfies Record<CoachKey, TextKeyOf<'sidebar'>>

interface StepBubbleProps {
  step: CoachKey
  first: CoachKey | null
  spot: Spot
  textId: string
}

/**
 * The confirming button puts the step away, while skipping dismisses the sequence. Skipping is
 * offered while steps remain: at 2 of 3 it is there, at 3 of 3 it is not. A sequence of one step
 * shows no count.
 */
function StepBubble({ step, first, spot, textId }: StepBubbleProps) {
  const { t } = useTranslation('sidebar')
  const { hideCoach, dismissCoach } = useAppActions()
  const { n, total } = shownStep(step, first)

  return (
    <Bubble
      spot={spot}
      onOk={hideCoach}
      onSkip={n < total ? () => dismissCoach('skip') : undefined}
    >
      {total > 1 && <p className="coach-step">{t('firstSteps.coach.step', { n, total })}</p>}
      <p id={textId} className="coach-text">
        {t(TEXT_KEY[step])}
      </p>
    </Bubble>
  )
}

/** Draws the current step of a guided sequence at its control. */
export const Coachmark = memo(function Coachmark() {
  const actions = useAppActions()
  const step = useAppState((state) => state.coach)
  const first = useAppState((state) => state.coachFirst)
  const hidden = useAppState((state) => state.coachHidden)
  // New at every showing, so a step that is asked for again scrolls to its control again.
  const textId = useAppState((state) => `coach-text-${state.coachShowings}`)

  // A hidden step is tracked without a draw callback, so a press on its control still reaches the
  // state. The callback must keep its identity between other renders, hence the exact
  // dependencies.
  const track = useCallback(
    (draw: Draw) =>
      step ? trackStep(step, actions, hidden ? undefined : { draw, textId }) : undefined,
    [step, actions, hidden, textId],
  )
  const spot = useSpot(track)

  // Both returns put a Spotlight at the same place in the tree, so React keeps one instance while
  // marks come and go.
  if (!step || !spot) return <Spotlight mark={null} />
  const bubble = <StepBubble step={step} first={first} spot={spot} textId={textId} />
  return <Spotlight mark={{ key: textId, spot, aboveModal: STEPS[step].aboveModal, bubble }} />
})
