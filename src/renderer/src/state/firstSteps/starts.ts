import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import type { NarrationChain } from '../../../../shared/demo/narration.ts'
import type { StoredState } from '../appState.ts'
import type { State } from '../appStore.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { meetingScreen, uncovered } from '../window/navigation.ts'
import { firstStepsOpen, hasDemo } from './items.ts'
import type { RunningSequence, Starter } from './runningSequence.ts'
import {
  type ChainKey,
  chainStart,
  coachScreen,
  type FirstStepKey,
  type LinkChainKey,
} from './sequences.ts'

interface StartsDeps extends Pick<ModuleDeps, 'store' | 'track'> {
  sequence: RunningSequence
  markAutoShown(): void
}

/** The screen on which a sequence that the user asks for begins, if not the current one. */
function stageFor(chain: ChainKey, state: State): Partial<StoredState> {
  if (chain === 'demo') {
    return { route: 'library', projectFilter: null, ...uncovered(state) }
  }
  return chain === 'agent' && hasDemo(state) ? meetingScreen(DEMO_MEETING_ID, 'audio') : {}
}

/** The route of the onboarding stays behind once that is done, and then shows the library. */
function libraryOnScreen(state: State): boolean {
  const isThrough = state.loaded && state.introDone && state.onboardingDone
  const isKnown = state.auth !== null || state.guestMode
  return isThrough && isKnown && (state.route === 'library' || state.route === 'onboarding')
}

function isAutoStartDue(state: State): boolean {
  const isWanted = !state.firstStepsAutoShown && firstStepsOpen(state) && !state.demoOpened
  return isWanted && libraryOnScreen(state) && hasDemo(state)
}

/** The three ways in which a sequence begins: asked for, narrated, and once by itself. */
export function createStarts({ store, track, sequence, markAutoShown }: StartsDeps) {
  function beginHere(chain: ChainKey, starter: Starter): void {
    const state = store.get()
    sequence.beginCoach(chainStart(chain, coachScreen(state), state.agentOpen), starter)
  }

  function beginOnStage(chain: ChainKey, starter: Starter): void {
    store.batch(() => {
      store.set((state) => stageFor(chain, state))
      beginHere(chain, starter)
    })
  }

  function autoStart(isDue: boolean): void {
    if (!isDue || store.get().coach) return
    markAutoShown()
    beginOnStage('demo', 'auto')
  }

  const actions = {
    /** An item's "Show", or a link of the completion card. */
    showCoach(key: FirstStepKey | LinkChainKey): void {
      if (key !== 'demo' && key !== 'agent' && key !== 'record') {
        track('first_steps_link_opened', { link: key })
      }
      beginOnStage(key, 'user')
    },

    /** Never navigates, and gives way to the user's own sequence and to a guided recording. */
    startNarrationChain(chain: NarrationChain): void {
      const { coach, coachOrigin, recordingPreparing } = store.get()
      const guidesRecording = coach === 'record-stop' || (coach === 'record' && recordingPreparing)
      if (coachOrigin !== 'user' && !guidesRecording) beginHere(chain, 'narration')
    },
  }

  return { actions, start: () => store.watch(isAutoStartDue, autoStart) }
}
