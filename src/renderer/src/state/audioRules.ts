import { pauseTicking, resumeTicking } from '../audio/recordingClock.ts'
import { teardownOf } from '../lib/teardown.ts'
import type { PlaybackController } from '../playback/controller.ts'
import type { ModuleDeps } from './moduleDeps.ts'
import { isCapturing, type RecordingPhase } from './recordingState.ts'
import { gateOf } from './window/gate.ts'

interface AudioRulesDeps extends Pick<ModuleDeps, 'store'> {
  playback: PlaybackController
}

/** Keeps the recording clock and the player, which live outside the state, in step with it. */
export function createAudioRules({ store, playback }: AudioRulesDeps) {
  function followPhase(phase: RecordingPhase, previous: RecordingPhase): void {
    if (phase === 'recording') resumeTicking()
    else pauseTicking()
    // The start of a recording sets the block, before the phase has changed.
    if (isCapturing(previous) && !isCapturing(phase)) playback.setCaptureBlocked(false)
  }

  function stopIfMeetingIsGone(): void {
    const { loaded, meetings } = store.get()
    const { meetingId } = playback.getSnapshot()
    if (loaded && meetingId !== null && !meetings.some(({ id }) => id === meetingId)) {
      playback.stop()
    }
  }

  return {
    start() {
      if (store.get().recording.phase === 'recording') resumeTicking()
      return teardownOf(
        store.watch((state) => state.recording.phase, followPhase),
        store.watch((state) => [state.loaded, state.meetings], stopIfMeetingIsGone),
        // The player's controls are not on the screens before the library.
        store.watch(gateOf, (gate) => gate !== null && playback.stop()),
        // Later, so that the player is never stopped in the middle of loading a track.
        playback.subscribe(() => queueMicrotask(stopIfMeetingIsGone)),
        pauseTicking,
      )
    },
  }
}
