import type { RecordingStatus } from '@kelo/validation'
import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { getShownSec, onShownSec } from '../../audio/recordingClock.ts'
import { isWindows } from '../../lib/browser/platform.ts'
import { isSame } from '../../lib/store.ts'
import { onWindow, teardownOf } from '../../lib/teardown.ts'
import type { AppStore } from '../appStore.ts'
import { isCapturing, reportedPhase } from '../recordingState.ts'
import { emptyProjectOnScreen } from './start.ts'

/** Tells the main process what its tray shows and its quit guard decides by. */
export function reportRecordingStatus(store: AppStore): Unsubscribe {
  let reported: RecordingStatus | undefined

  function report(): void {
    const state = store.get()
    const { phase, project, participantCount } = state.recording
    // On Windows the tray leaves the start to the window, which takes the default.
    const lastProject = isWindows() ? null : state.lastProject
    const nextProject = emptyProjectOnScreen(state) ?? lastProject ?? state.defaultProject
    const status = {
      phase: reportedPhase(state),
      elapsedSec: getShownSec(),
      project: isCapturing(phase) ? project : nextProject,
      participantCount,
    }
    if (isSame(status, reported)) return
    reported = status
    window.keloCapture?.reportRecordingStatus(status)
  }

  report()
  return teardownOf(store.subscribe(report), onShownSec(report))
}

/** A browser tab can be closed or reloaded past the quit guard, and the audio would go with it. */
export function guardBrowserTab(store: AppStore): Unsubscribe {
  return onWindow('beforeunload', (event) => {
    if (window.keloHost && reportedPhase(store.get()) !== 'idle') event.preventDefault()
  })
}
