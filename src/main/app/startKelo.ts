import { SYSTEM_LOCALE_ARGUMENT } from '../../shared/channels/index.ts'
import { createConnectionStore } from '../calendar/connections/connectionStore.ts'
import { createSettings, untilReadable } from '../settings/settings.ts'
import type { Shell } from '../shell/shell.ts'
import { displayNameForLanguages, initialUiLocaleForLanguages } from '../texts/systemLanguage.ts'
import { createTranslator, translate } from '../texts/translator.ts'
import { type Diagnostics, setupDiagnostics } from './diagnostics.ts'
import {
  type BuildSettings,
  devServerUrl,
  type Environment,
  isIsolatedRun,
  rendererEntry,
  userDataFolder,
} from './environment.ts'
import { registerLinkHandler } from './linkHandler.ts'
import { createMainWindow } from './mainWindow.ts'
import { createNativeDialogScope } from './nativeDialogScope.ts'
import { createOutsideRequests } from './outsideRequests.ts'
import { installQuitGuard } from './quitGuard.ts'
import { runWhenReady } from './ready.ts'
import { createRecordingWatch } from './recordingWatch.ts'
import { PRIVILEGED_SCHEMES } from './schemes/privileges.ts'
import { explainStartFailure } from './startFailure.ts'

/**
 * The application's name until it is ready, by when the key of all stored secrets has been named
 * after it. That key must not change with the system's language, as the name that is shown does.
 */
const KEYCHAIN_NAME = 'Kelo'

/** What has to be settled before anything reads a path, and before the shell is ready. */
function prepareProcess(shell: Shell, env: Environment): Diagnostics {
  const { program, paths } = shell
  program.setName(KEYCHAIN_NAME)
  paths.setUserData(userDataFolder(env, paths.appData))
  if (isIsolatedRun(env)) program.disableHardwareAcceleration()
  const diagnostics = setupDiagnostics(shell)
  registerLinkHandler(shell, devServerUrl(env, program.isPackaged) !== undefined)
  shell.schemes.declare(PRIVILEGED_SCHEMES)
  return diagnostics
}

/** The pieces that exist before the shell is ready, because a link or a quit can come that early. */
function createFrame(host: Shell, env: Environment) {
  const languages = host.machine.preferredLanguages()
  const firstRunLocale = env.KELO_UI_LOCALE || initialUiLocaleForLanguages(languages)
  const nativeDialogs = createNativeDialogScope(host.dialogs)
  const shell: Shell = { ...host, dialogs: nativeDialogs.dialogs }
  const userDataDir = shell.paths.userData()
  const settings = createSettings(userDataDir)
  const translator = createTranslator()
  const recording = createRecordingWatch()

  function discardRecording(): void {
    window.sendRecordingCommand('cancel')
    recording.discardStops()
  }

  const quitGuard = installQuitGuard({
    lifecycle: shell.lifecycle,
    dialogs: shell.dialogs,
    t: translator.t,
    recordingPhase: recording.phase,
    untilNextRecording: recording.untilNextRecording,
    discardRecording,
  })
  const window = createMainWindow({
    shell,
    settings,
    t: translator.t,
    displayName: displayNameForLanguages(languages),
    pageUrl: rendererEntry(env, shell.program.isPackaged),
    pageArguments: [SYSTEM_LOCALE_ARGUMENT + firstRunLocale],
    isQuitting: quitGuard.isQuitting,
  })
  const outsideRequests = createOutsideRequests({ shell, window })

  return {
    shell,
    settings,
    translator,
    nativeDialogs,
    recording,
    discardRecording,
    connectionStore: createConnectionStore({ secrets: shell.secrets, userDataDir }),
    quitGuard,
    window,
    outsideRequests,
  }
}

/** Without this, a process that has no window would keep the lock and block every later launch. */
function failToStart(
  shell: Shell,
  env: Environment,
  diagnostics: Diagnostics | undefined,
  error: unknown,
): void {
  diagnostics?.logError('start-up failed', error)
  const locale = initialUiLocaleForLanguages(shell.machine.preferredLanguages())
  const { title, detail } = explainStartFailure(error, {
    t: (key, values) => translate(locale, key, values),
    // The shell knows none if it could not be made.
    userDataDir: userDataFolder(env, shell.paths.appData),
    crashLogPath: diagnostics?.crashLogPath,
  })
  shell.dialogs.showError(title, detail)
  shell.lifecycle.exit(1)
}

export async function startKelo(shell: Shell, env: Environment, build: BuildSettings) {
  let diagnostics: Diagnostics | undefined
  try {
    diagnostics = prepareProcess(shell, env)
    const frame = createFrame(shell, env)
    if (!(await shell.lifecycle.claimSingleInstance())) return shell.lifecycle.quit()
    await shell.lifecycle.whenReady()
    shell.program.setName(displayNameForLanguages(shell.machine.preferredLanguages()))
    // They decide where recordings go, and whether anything is sent.
    await untilReadable(frame.settings)
    await runWhenReady({ ...frame, env, build, diagnostics })
  } catch (error) {
    failToStart(shell, env, diagnostics, error)
  }
}
