import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { TRAY_START_ENTRY } from '../../../../shared/trayStart.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { AppStore } from '../appStore.ts'
import { isCapturing } from '../recordingState.ts'
import type { RecordingControls } from './controls.ts'
import { emptyProjectOnScreen, type StartOverrides } from './start.ts'

declare global {
  interface Window {
    /** Called by the main process, which needs the answer and so cannot use a push. */
    [TRAY_START_ENTRY]?: (overrides?: StartOverrides) => Promise<{ started: boolean }>
  }
}

/** What the next recording starts with. */
export interface RecordingDefaults {
  setDefaultProject(project: string): void
  setNextParticipantCount(count: number | null): void
}

interface TrayCommandsDeps {
  store: AppStore
  controls: RecordingControls & { stopRecording(): void }
  defaults: RecordingDefaults
  startFromTray: NonNullable<Window[typeof TRAY_START_ENTRY]>
}

/** Carries the tray's commands into the very operations that the window's controls use. */
export function listenToTray(deps: TrayCommandsDeps): Unsubscribe {
  const { store, controls, defaults } = deps
  const tray = window.keloCapture
  const isRecording = () => isCapturing(store.get().recording.phase)
  window[TRAY_START_ENTRY] = deps.startFromTray

  return teardownOf(
    () => delete window[TRAY_START_ENTRY],
    tray?.onTrayRequestStop(controls.stopRecording),
    tray?.onTrayRequestPause(controls.pauseRecording),
    tray?.onTrayRequestResume(controls.resumeRecording),
    tray?.onTrayRequestCancel(controls.cancelRecording),
    tray?.onTrayUpdateProject((project) => {
      if (isRecording()) return controls.setRecordingProject(project)
      defaults.setDefaultProject(project)
      // The one on screen would go on saying that the next recording will appear there.
      if (emptyProjectOnScreen(store.get()) !== null) store.set({ projectFilter: project })
    }),
    tray?.onTrayUpdateParticipantCount((count) => {
      if (isRecording()) controls.setParticipantCount(count)
      else defaults.setNextParticipantCount(count)
    }),
  )
}
