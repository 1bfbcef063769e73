// Kelo under Electron.

import { startKelo } from './app/startKelo.ts'
import { BUILD_SETTINGS } from './buildSettings.ts'
import { createElectronShell } from './shell/electron/index.ts'

// Not awaited: Electron becomes ready only after this module has finished loading.
void startKelo(createElectronShell(import.meta.dirname), process.env, BUILD_SETTINGS)
