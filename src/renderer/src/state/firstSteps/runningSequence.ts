import type { ModuleDeps } from '../moduleDeps.ts'
import { type CoachOrigin, NO_SEQUENCE } from './coachState.ts'
import { type CoachKey, coachScreen, STEPS } from './sequences.ts'

/** Who starts a sequence. The automatic start counts as the user's, except in the statistics. */
export type Starter = CoachOrigin | 'auto'

export type RunningSequence = ReturnType<typeof createRunningSequence>

const reported = (key: CoachKey) => ({ chain: STEPS[key].chain, step: `${STEPS[key].n}` as const })

/** The moves from which every transition of a guided sequence is made, each with its report. */
export function createRunningSequence({ store, track }: Pick<ModuleDeps, 'store' | 'track'>) {
  let origin: Starter = 'user'
  let screen = ''

  /** Shows a step on the current screen. */
  function setCoachFor(key: CoachKey): void {
    track('coach_step_shown', { ...reported(key), origin })
    screen = coachScreen(store.get())
    store.set((state) => ({
      coach: key,
      coachHidden: false,
      coachShowings: state.coachShowings + 1,
    }))
  }

  return {
    setCoachFor,

    /** Replaces whatever ran before. */
    beginCoach(key: CoachKey, starter: Starter): void {
      origin = starter
      store.batch(() => {
        const coachOrigin = starter === 'auto' ? 'user' : starter
        store.set({ coachOrigin, coachEngaged: false, coachFirst: key })
        setCoachFor(key)
      })
    },

    advanceCoachTo(key: CoachKey): void {
      store.batch(() => {
        store.set({ coachEngaged: true })
        setCoachFor(key)
      })
    },

    endCoachSequence: () => store.set(NO_SEQUENCE),

    /** The user has left the screen for which the current step was shown. */
    isLeftBehind: () => screen !== coachScreen(store.get()),

    trackCoachClosed(key: CoachKey, action: 'ok' | 'skip' | 'target_gone'): void {
      track('coach_step_closed', { ...reported(key), action })
    },

    trackCoachCompleted(key: CoachKey): void {
      track('coach_chain_completed', { chain: STEPS[key].chain, origin })
    },
  }
}
