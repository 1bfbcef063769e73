/*
 * Wires the start, the stop and the controls of a recording over one store. The start half keeps
 * the record of the current recording, which the stop and the controls reach through `live`.
 * Nothing listens until `start` is called, and its result undoes all four attachments together.
 */
import { teardownOf } from '../../lib/teardown.ts'
import { createRecordingControls } from './controls.ts'
import { listenToMainProcess } from './mainProcess.ts'
import { createRecordingStart, type StartDeps } from './start.ts'
import { guardBrowserTab, reportRecordingStatus } from './status.ts'
import { createRecordingStop, type StopDeps } from './stop.ts'
import { listenToTray, type RecordingDefaults } from './trayCommands.ts'

type RecordingDeps = StartDeps & StopDeps & { defaults: RecordingDefaults }

/** A recording from the press of Record to its meeting, driven from the window or from the tray. */
export function createRecording(deps: RecordingDeps) {
  const { store, defaults } = deps
  const { live, startRecording, startFromTray } = createRecordingStart(deps)
  const { stopRecording, isOwnStop } = createRecordingStop({ ...deps, live })
  // The tray is given these same functions, so its commands obey the same phase checks as the
  // window's.
  const controls = { ...createRecordingControls({ ...deps, live }), stopRecording }

  return {
    actions: { startRecording, ...controls },
    start: () =>
      teardownOf(
        reportRecordingStatus(store),
        guardBrowserTab(store),
        listenToMainProcess({ store, jobs: deps.jobs, isOwnStop }),
        listenToTray({ store, controls, defaults, startFromTray }),
      ),
  }
}
