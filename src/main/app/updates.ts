import type { KeloMain } from '../keloApi/contract.ts'
import { createUpdateQuitTimers } from '../quit/updateQuitTimers.ts'
import { createUpdateArtifactVerifier } from '../updater/artifactVerifier.ts'
import { createUpdater, type Updater, type UpdaterDeps } from '../updater/updater.ts'
import type { AppContext } from './context.ts'
import { isIsolatedRun, simulateUpdateQuitMode } from './environment.ts'
import { cleanupTempRecordings } from './facade.ts'
import { createSimulatedUpdater } from './simulatedUpdate.ts'

/** The quit of an install: how it is prepared, and how it is taken back or forced. */
function createUpdateQuit(context: AppContext, kelo: KeloMain, isPending: () => boolean) {
  const { shell, window, quitGuard, diagnostics } = context
  const timers = createUpdateQuitTimers({
    platform: shell.machine.platform,
    cleanupTempRecordings: () => cleanupTempRecordings(kelo),
    onRollback() {
      quitGuard.setUpdateQuitApproved(false)
      diagnostics.clearUpdateQuit()
    },
    exitProcess: () => shell.lifecycle.exit(0),
    isNativeInstallPending: isPending,
  })
  window.on('closed', timers.markWindowClosed)
  shell.lifecycle.onQuit(timers.onQuitEventObserved)

  return {
    armUpdateQuitTimers: timers.arm,
    prepareQuitForUpdate(discardConfirmed: boolean): void {
      diagnostics.markUpdateQuit()
      // Also when nobody was asked: a recording may begin before the window closes.
      quitGuard.setUpdateQuitApproved(true)
      if (discardConfirmed) context.discardRecording()
      kelo.disposeAsr()
    },
  }
}

/** Undefined where this run never updates. */
export function startUpdates(context: AppContext, kelo: KeloMain): Updater | undefined {
  const { shell, env, build, window, translator, recording } = context
  if (!shell.updates || isIsolatedRun(env)) return undefined

  const deps: UpdaterDeps = {
    ...createUpdateQuit(context, kelo, () => updater.isNativeInstallPending()),
    updates: shell.updates,
    platform: shell.machine.platform,
    isPackaged: shell.program.isPackaged,
    dialogs: shell.dialogs,
    t: translator.t,
    emit: (status) => window.push('kelo:updaterStatus', status),
    recordingPhase: recording.phase,
    verifyArtifact: createUpdateArtifactVerifier({
      publicKeys: build.updatePublicKeys,
      resourcesDir: shell.paths.resources,
    }),
  }
  const simulation = simulateUpdateQuitMode(env)
  const updater = simulation
    ? createSimulatedUpdater(simulation, deps, context)
    : createUpdater(deps)

  // A page that dies or reloads cannot take back the flags that it has set.
  window.on('pageGone', updater.clearAllBusy)
  window.on('navigationStarted', updater.clearAllBusy)
  window.on('shown', updater.checkForUpdatesOnForeground)
  window.on('focused', updater.checkForUpdatesOnForeground)
  shell.lifecycle.onAboutToQuit(updater.stop)
  updater.start()
  return updater
}
