import fs from 'node:fs'
import path from 'node:path'
import { ROOT } from './project.ts'

const DOWNLOAD_BASE = 'https://github.com/electron/electron/releases/download/'
const PATIENCE_MS = 10_000

/** On Linux, Electron dies at once without a display, and refuses to run as root. */
function windowFault(): string | undefined {
  if (process.platform !== 'linux') return undefined
  if (process.getuid?.() === 0) return 'it does not run as root'
  return process.env.DISPLAY || process.env.WAYLAND_DISPLAY ? undefined : 'there is no display'
}

/** A network that refuses makes the download fail quickly. One that stays silent would hang it. */
function isDownloadHostSilent(): Promise<boolean> {
  const base = process.env.ELECTRON_MIRROR || DOWNLOAD_BASE
  const signal = AbortSignal.timeout(PATIENCE_MS)
  return fetch(base, { method: 'HEAD', redirect: 'manual', signal }).then(
    () => false,
    () => signal.aborted,
  )
}

/** False when the browser host is asked for, or when Electron would only keep the user waiting. */
export async function isWorthTryingElectron(): Promise<boolean> {
  if (process.argv.includes('--no-window')) return false
  const fault = windowFault()
  if (fault) {
    console.warn(`Kelo: Electron cannot start here: ${fault}`)
    return false
  }
  if (process.env.ELECTRON_OVERRIDE_DIST_PATH) return true
  if (fs.existsSync(path.join(ROOT, 'node_modules/electron/path.txt'))) return true
  if (await isDownloadHostSilent()) {
    console.warn('Kelo: Electron cannot be fetched: its host does not answer')
    return false
  }
  console.log('Kelo: fetching Electron')
  return true
}
