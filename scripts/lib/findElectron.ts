import { spawnSync } from 'node:child_process'
import { ROOT } from './project.ts'

const ELECTRON_DOWNLOAD_LIMIT_MS = 10 * 60_000

/** Electron's executable, which its package downloads at first use; undefined when that fails. */
export function findElectron(): string | undefined {
  // The download, a process of its own, goes through a proxy only if Node does.
  const script = 'process.env.NODE_USE_ENV_PROXY = "1"; require("electron")'
  const { status, stdout } = spawnSync(process.execPath, ['-p', script], {
    cwd: ROOT,
    encoding: 'utf8',
    timeout: ELECTRON_DOWNLOAD_LIMIT_MS,
  })
  return status === 0 ? stdout.trim().split('\n').at(-1) : undefined
}
