/*
 * Prepares the machine once before the tests, and stops the run with an error if something they
 * need cannot be had.
 */
import { buildIfStale } from '../../../scripts/lib/build.ts'
import { findElectron } from '../../../scripts/lib/findElectron.ts'
import { ensureSystemTools } from '../../../scripts/lib/systemTools.ts'

const TOOLS = ['ffmpeg', 'xvfb', 'pulseaudio', 'pulseaudio-utils', 'dbus', 'gnome-keyring'] as const

export default function globalSetup(): void {
  if (process.platform !== 'linux') throw new Error('Kelo: these journeys need Linux')
  if (!ensureSystemTools(TOOLS)) throw new Error('Kelo: a program is missing')
  const electron = findElectron()
  if (!electron) throw new Error('Kelo: there is no Electron. Its package could not download one')
  // `createInstallation` reads this variable in the test workers, which inherit the environment.
  process.env.KELO_TEST_ELECTRON = electron
  buildIfStale()
}
