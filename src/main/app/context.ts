import type { ConnectionStore } from '../calendar/connections/connectionStore.ts'
import type { Settings } from '../settings/settings.ts'
import type { Shell } from '../shell/shell.ts'
import type { Translator } from '../texts/translator.ts'
import type { Diagnostics } from './diagnostics.ts'
import type { BuildSettings, Environment } from './environment.ts'
import type { MainWindow } from './mainWindow.ts'
import type { NativeDialogScope } from './nativeDialogScope.ts'
import type { OutsideRequests } from './outsideRequests.ts'
import type { QuitGuard } from './quitGuard.ts'
import type { RecordingWatch } from './recordingWatch.ts'

/** What start-up has made by the time the shell is ready. It never leaves this folder whole. */
export interface AppContext {
  /** Its dialogs are counted by `nativeDialogs`. */
  shell: Shell
  env: Environment
  build: BuildSettings
  diagnostics: Diagnostics
  settings: Settings
  translator: Translator
  nativeDialogs: NativeDialogScope
  recording: RecordingWatch
  /** For a loss that the user has confirmed. */
  discardRecording(): void
  connectionStore: ConnectionStore
  quitGuard: QuitGuard
  window: MainWindow
  outsideRequests: OutsideRequests
}
