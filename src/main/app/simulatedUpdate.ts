import { createUpdater, type Updater, type UpdaterDeps } from '../updater/updater.ts'
import type { AppContext } from './context.ts'
import type { SimulateUpdateQuitMode } from './environment.ts'

const INSTALL_DELAY_MS = 500
const SIMULATED_UPDATE = {
  info: { version: '0.0.0-simulated', path: 'simulated.exe' },
  filePath: 'simulated.exe',
}

/** An updater that asks for an install once the page has loaded, and only plays its quit. */
export function createSimulatedUpdater(
  mode: SimulateUpdateQuitMode,
  deps: UpdaterDeps,
  { shell: { lifecycle }, window }: Pick<AppContext, 'shell' | 'window'>,
  onNativeQuit: () => void,
): Updater {
  function quit(): void {
    if (mode === 'hold') {
      const release = lifecycle.onAboutToQuit((event) => {
        release()
        event.preventDefault()
      })
    }
    lifecycle.quit()
  }

  function quitAndInstall(): void {
    if (mode === 'noop') {
      updater.markNativeInstallSettled()
    } else {
      onNativeQuit()
      window.on('closed', quit)
      window.close()
    }
  }

  // The check of the signature is never replaced without the install that it guards.
  const updater = createUpdater({
    ...deps,
    verifyArtifact: async () => ({ ok: true }),
    updates: {
      ...deps.updates,
      open: (options) => ({ ...deps.updates.open(options), quitAndInstall }),
    },
  })

  window.onceLoaded(() =>
    setTimeout(() => {
      updater.forceReadyForSimulation(SIMULATED_UPDATE)
      void updater.installUpdate()
    }, INSTALL_DELAY_MS),
  )
  return updater
}
