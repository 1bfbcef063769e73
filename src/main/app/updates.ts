import type { KeloMain } from '../keloApi/contract.ts'
import { createUpdateQuitTimers } from '../quit/updateQuitTimers.ts'
import { createUpdateArtifactVerifier } from '../updater/artifactVerifier.ts'
import { createUpdater, type Updater, type UpdaterDeps } from '../updater/updater.ts'
import type { AppContext } from './context.ts'
import { isIsolatedRun, simulateUpdateQuitMode } from './environment.ts'
import { cleanupTempRecordings } from './facade.ts'
import { createSimulatedUpdater } from './simulatedUpdate.ts'

/** The quit of an install: how it is prepared, and how it is taken back or forced. */
function createUpdateQuit(context: AppContext, kelo: KeloMain, updater: () => Updater) {
  const { shell, window, quitGuard, diagnostics } = context
  const { platform } = shell.machine
  const timers = createUpdateQuitTimers({
    platform,
    cleanupTempRecordings: () => cleanupTempRecordings(kelo),
    onRollback() {
      quitGuard.setUpdateQuitApproved(false)
      diagnostics.clearUpdateQuit()
    },
    exitProcess: () => shell.lifecycle.exit(0),
    isNativeInstallPending: () => updater().isNativeInstallPending(),
    giveUpNativeInstall: () => updater().giveUpNativeInstall(),
  })
  shell.lifecycle.onQuit(timers.onQuitEventObserved)

  function onNativeQuit(): void {
    if (platform !== 'darwin') return
    if (updater().mayStillQuit()) {
      quitGuard.setUpdateQuitApproved(true)
      timers.onNativeQuit()
      return
    }
    // The window refuses to close for what has begun since, or long after the install was given up.
    updater().markNativeInstallSettled()
    timers.rollBack()
    setImmediate(window.focus)
  }
  shell.lifecycle.onUpdateQuit(onNativeQuit)

  return {
    onNativeQuit,
    armUpdateQuitTimers: timers.arm,
    prepareQuitForUpdate(discardConfirmed: boolean): void {
      diagnostics.markUpdateQuit()
      // Also when nobody was asked: a recording may begin before the window closes.
      if (platform !== 'darwin') quitGuard.setUpdateQuitApproved(true)
      if (discardConfirmed) context.discardRecording()
      kelo.disposeAsr()
    },
  }
}

/** Undefined where this run never updates. */
export function startUpdates(context: AppContext, kelo: KeloMain): Updater | undefined {
  const { shell, env, build, window, translator, recording } = context
  if (!shell.updates || isIsolatedRun(env)) return undefined

  const { onNativeQuit, ...updateQuit } = createUpdateQuit(context, kelo, () => updater)
  const deps: UpdaterDeps = {
    ...updateQuit,
    updates: shell.updates,
    platform: shell.machine.platform,
    isPackaged: shell.program.isPackaged,
    dialogs: shell.dialogs,
    t: translator.t,
    emit: (status) => window.push('kelo:updaterStatus', status),
    recordingPhase: recording.phase,
    untilNextRecording: recording.untilNextRecording,
    verifyArtifact: createUpdateArtifactVerifier({
      publicKeys: build.updatePublicKeys,
      resourcesDir: shell.paths.resources,
    }),
  }
  const simulation = simulateUpdateQuitMode(env)
  const updater: Updater = simulation
    ? createSimulatedUpdater(simulation, deps, context, onNativeQuit)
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
