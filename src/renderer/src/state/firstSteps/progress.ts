import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { PlaybackController } from '../../playback/controller.ts'
import type { State } from '../appStore.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { isCapturing } from '../recordingState.ts'
import type { RunningSequence } from './runningSequence.ts'
import {
  advanceDecision,
  advancesInState,
  type CoachKey,
  coachScreen,
  isLastStep,
  STEPS,
} from './sequences.ts'

interface ProgressDeps extends Pick<ModuleDeps, 'store'> {
  sequence: RunningSequence
  playback: Pick<PlaybackController, 'onStarted'>
  markAgentAsked(): void
}

const surroundings = (state: State) => ({
  coach: state.coach,
  screen: coachScreen(state),
  agentOpen: state.agentOpen,
  preparing: state.recordingPreparing,
  capturing: isCapturing(state.recording.phase),
})

type Surroundings = ReturnType<typeof surroundings>

/**
 * Moves a running sequence on. One press goes in this order: `pressCoach`, the control's own
 * action, the reaction to what that changed in the state, and last the zero-delay timer. A
 * microtask would not do for the last: in a real click it runs before the control's own listener.
 */
export function createProgress({ store, sequence, playback, markAgentAsked }: ProgressDeps) {
  /** The step whose control is pressed in the input event now being handled. */
  let pressed: CoachKey | null = null
  /** The latest start of a recording came from the button that the step points at. */
  let startIsCoached = false

  const isCurrent = (key: CoachKey) => store.get().coach === key

  function followRecorder(now: Surroundings, before: Surroundings): void {
    if (now.preparing && !before.preparing) {
      startIsCoached = isCurrent('record') && pressed === 'record'
      if (isCurrent('record') && !startIsCoached) sequence.endCoachSequence()
    }
    const hasStarted = now.capturing && !before.capturing
    if (hasStarted && startIsCoached && isCurrent('record')) sequence.advanceCoachTo('record-stop')
    if (!now.capturing && isCurrent('record-stop')) sequence.endCoachSequence()
  }

  function followScreen({ screen }: Surroundings): void {
    const { coach } = store.get()
    if (!coach || !sequence.isLeftBehind()) return
    const { next, nextScreen } = STEPS[coach]
    if (next && nextScreen === screen && pressed === coach) sequence.advanceCoachTo(next)
    else sequence.endCoachSequence()
  }

  function followAgentPanel({ agentOpen }: Surroundings): void {
    if (agentOpen && isCurrent('agent')) sequence.advanceCoachTo('agent-questions')
    if (!agentOpen && isCurrent('agent-questions')) sequence.endCoachSequence()
  }

  const actions = {
    /** To be called before the control's own action. */
    pressCoach(key: CoachKey): void {
      if (!isCurrent(key)) return
      pressed = key
      store.set({ coachEngaged: true })
      if (isLastStep(key)) sequence.trackCoachCompleted(key)

      const decision = advanceDecision(key, coachScreen(store.get()))
      setTimeout(() => {
        pressed = null
        if (!isCurrent(key)) return
        if (decision.kind === 'now' || decision.kind === 'deferred')
          sequence.advanceCoachTo(decision.next)
        else if (!advancesInState(key)) sequence.endCoachSequence()
      })
    },

    /** "Got it": a step with more to come only goes out of sight, and its sequence stays armed. */
    hideCoach(): void {
      const { coach } = store.get()
      if (!coach) return
      sequence.trackCoachClosed(coach, 'ok')
      if (coach === 'agent-questions') markAgentAsked()
      if (advancesInState(coach)) store.set({ coachHidden: true })
      else sequence.endCoachSequence()
    },

    /** Only the user's own "skip" is reported. */
    dismissCoach(reason?: 'skip'): void {
      const { coach } = store.get()
      if (coach && reason) sequence.trackCoachClosed(coach, reason)
      sequence.endCoachSequence()
    },

    /** The menu or dialog around the step's control has closed without the press. */
    coachTargetGone(key: CoachKey): void {
      if (!isCurrent(key)) return
      sequence.trackCoachClosed(key, 'target_gone')
      const { onTargetGone = 'end' } = STEPS[key]
      if (onTargetGone === 'end') sequence.endCoachSequence()
      else sequence.setCoachFor(onTargetGone)
    },
  }

  const start = () =>
    teardownOf(
      store.watch(surroundings, (now, before) => {
        // A recording changes the screen as it starts, which must not end its own sequence.
        followRecorder(now, before)
        followScreen(now)
        followAgentPanel(now)
      }),
      // Started some other way, the demo would stop at its first hint to wait for "press play".
      playback.onStarted((id) => {
        if (id === DEMO_MEETING_ID && isCurrent('demo-play')) sequence.endCoachSequence()
      }),
    )

  return { actions, start }
}
