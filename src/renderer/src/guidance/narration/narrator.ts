import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import {
  DEMO_NARRATION_CUES,
  type NarrationChain,
  type NarrationHint,
  type NarrationRingTarget,
} from '../../../../shared/demo/narration.ts'
import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { everyFrame } from '../../lib/browser/everyFrame.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { PlaybackController } from '../../playback/controller.ts'
import type { PlaybackSession } from '../../playback/session.ts'
import type { State } from '../../state/appStore.ts'
import type { AppActions } from '../../state/createApp.ts'
import { firstStepsOpen } from '../../state/firstSteps/items.ts'
import { STEPS } from '../../state/firstSteps/sequences.ts'
import { isCapturing } from '../../state/recordingState.ts'
import { findControl, isShown } from '../tracking/control.ts'
import {
  type Decision,
  decide,
  dismissRing,
  initialNarrationState,
  type NarrationCoach,
  type NarrationEffect,
  releaseGate,
} from './decisions.ts'
import { createNarrationAnalytics } from './listening.ts'

/** The marks at which a narrated sequence can begin. */
const CHAIN_TARGETS: Record<NarrationChain, string[]> = {
  agent: ['agent', 'agent-questions'],
  record: ['record'],
  calendar: ['calendar', 'calendar-menu'],
  support: ['account'],
}

/** A tab that is already open needs no pointing at. */
function onScreen(mark: string): boolean {
  const control = findControl(mark)
  return control !== null && isShown(control) && control.getAttribute('aria-selected') !== 'true'
}

function targetPresent(hint: NarrationHint, state: State): boolean {
  if (hint.kind === 'ring') return onScreen(hint.target)
  if (hint.chain === 'record' && isCapturing(state.recording.phase)) return false
  return CHAIN_TARGETS[hint.chain].some(onScreen)
}

/** A guided recording keeps the narration waiting until it stops, also with its step put away. */
export function narrationCoach(state: State): NarrationCoach {
  const hidden = state.coachHidden && state.coach !== 'record-stop'
  return { key: state.coach, origin: state.coachOrigin, engaged: state.coachEngaged, hidden }
}

export const playsDemo = ({ meetingId, status }: PlaybackSession) =>
  meetingId === DEMO_MEETING_ID && status === 'playing'

interface NarratorDeps {
  playback: PlaybackController
  getState(): State
  actions: Pick<AppActions, 'startNarrationChain' | 'dismissCoach' | 'track'>
  setRing(target: NarrationRingTarget | null): void
}

/** Feeds the narration's decisions from the player and the page, and carries them out. */
export function createNarrator({ playback, getState, actions, setRing }: NarratorDeps) {
  const narrationAnalytics = createNarrationAnalytics({ playback, track: actions.track })
  let narration = initialNarrationState

  function holdAt(seconds: number): void {
    const { coach } = getState()
    if (coach) narrationAnalytics.gatePause(STEPS[coach].chain)
    playback.pause()
    playback.seekInternal(seconds)
  }

  function perform(effect: NarrationEffect): void {
    if (effect.type === 'showRing') setRing(effect.target)
    if (effect.type === 'hideRing') setRing(null)
    if (effect.type === 'startChain') actions.startNarrationChain(effect.chain)
    if (effect.type === 'dismissChain') actions.dismissCoach()
    if (effect.type === 'pause') holdAt(effect.snapToSec)
    if (effect.type === 'resume') playback.play()
  }

  /** The state comes first, since an effect may make the player report, and so start another step. */
  function apply({ state, effects }: Decision): void {
    narration = state
    effects.forEach(perform)
  }

  function step({ userSeeked = false, last = false } = {}): void {
    const state = getState()
    const decision = decide(narration, {
      t: playback.getCurrentTime(),
      cues: DEMO_NARRATION_CUES,
      active: !last && firstStepsOpen(state) && playsDemo(playback.getSnapshot()),
      userSeeked,
      coach: narrationCoach(state),
      targetPresent: (hint) => targetPresent(hint, state),
    })
    apply(decision)
  }

  /** The playhead jumps before the seek is announced, and the jump must not pass for playing. */
  function stepUnlessSeeking(): void {
    if (!playback.isSeeking()) step()
  }

  return {
    reportListening: narrationAnalytics.attach,
    ringPressed: () => apply(dismissRing(narration)),

    /** For as long as the demo plays. */
    follow: (): Unsubscribe =>
      teardownOf(
        everyFrame(stepUnlessSeeking),
        // A window in the background gets no frames.
        playback.subscribeTime(stepUnlessSeeking),
        playback.onSeeking(({ user }) => user && step({ userSeeked: true })),
        () => step({ last: true }),
      ),

    /** No step runs while the demo is silent, so the end of a run or of a hold is noticed here. */
    review({ meetingId, status }: PlaybackSession, coach: NarrationCoach): void {
      if (meetingId !== DEMO_MEETING_ID) narration = initialNarrationState
      const t = playback.getCurrentTime()
      apply(releaseGate(narration, { coach, paused: status === 'paused', t }))
    },
  }
}
