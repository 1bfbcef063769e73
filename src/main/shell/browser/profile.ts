import { randomInt } from 'node:crypto'
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { PRIVATE_FOLDER_MODE } from '../../util/atomicFile.ts'

/** Below the ports that the system hands to outgoing connections, so that ours stays free. */
export const PORT_RANGE = [10_000, 32_000] as const

export const randomPort = (): number => randomInt(...PORT_RANGE)

/** The system's folder for application data, as Electron would name it. */
export function systemAppData(): string {
  const home = os.homedir()
  if (process.platform === 'darwin') return path.join(home, 'Library', 'Application Support')
  if (process.platform === 'win32') return process.env.APPDATA || path.join(home, 'AppData/Roaming')
  return process.env.XDG_CONFIG_HOME || path.join(home, '.config')
}

/** What the browser host keeps for itself inside one user-data folder. */
export function hostFilesOf(userData: string) {
  const folder = path.join(path.resolve(userData), 'browser-host')
  const temp = path.join(folder, 'tmp')
  fs.mkdirSync(temp, { recursive: true, mode: PRIVATE_FOLDER_MODE })
  return {
    folder,
    temp,
    transfers: path.join(temp, 'transfers'),
    port: path.join(folder, 'port'),
    secretsKey: path.join(folder, 'secrets.key'),
  }
}
