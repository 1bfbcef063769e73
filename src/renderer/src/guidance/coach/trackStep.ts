import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { AppActions } from '../../state/createApp.ts'
import { type CoachKey, markOf, STEPS } from '../../state/firstSteps/sequences.ts'
import { coveredByModal, findControl } from '../tracking/control.ts'
import type { Draw } from '../tracking/follow.ts'
import { trackControl } from '../tracking/trackControl.ts'

type CoachActions = Pick<
  AppActions,
  'pressCoach' | 'hideCoach' | 'dismissCoach' | 'coachTargetGone'
>

/**
 * The agent offers its suggested questions only beside the demo, and only until they are asked.
 * Without them the step would hold the narration unseen, and Escape would tick the item.
 */
const endsWithoutControl = (key: CoachKey) => key === 'agent-questions'

function hideOnEscape(key: CoachKey, actions: CoachActions): Unsubscribe {
  function handleKey(event: KeyboardEvent) {
    if (event.key !== 'Escape' || event.isComposing) return
    const control = findControl(markOf(key))
    if (coveredByModal(control)) return
    if (!control && endsWithoutControl(key)) actions.dismissCoach()
    else actions.hideCoach()
  }

  document.addEventListener('keydown', handleKey)
  return () => document.removeEventListener('keydown', handleKey)
}

/** Tells the state what becomes of a step's control. A hidden step has no `shown`. */
export function trackStep(
  key: CoachKey,
  actions: CoachActions,
  shown?: { draw: Draw; textId: string },
): Unsubscribe {
  return teardownOf(
    trackControl(markOf(key), {
      ...shown,
      onPressed: () => actions.pressCoach(key),
      onLost() {
        if (STEPS[key].onTargetGone) actions.coachTargetGone(key)
      },
      onMissing() {
        if (endsWithoutControl(key)) actions.dismissCoach()
      },
    }),
    shown && hideOnEscape(key, actions),
  )
}
