import { spawnSync } from 'node:child_process'
import { ROOT } from './project.ts'

const ELECTRON_DOWNLOAD_LIMIT_MS = 10 * 60_000

/** Electron's executable, which its package downloads at first use; undefined when that fails. */
export function findElectron(): string | undefined {
  const { status, stdout } = spawnSync(process.execPath, ['-p', 'require("electron")'], {
    cwd: ROOT,
    encoding: 'utf8',
    timeout: ELECTRON_DOWNLOAD_LIMIT_MS,
  })
  return status === 0 ? stdout.trim().split('\n').at(-1) : undefined
}
