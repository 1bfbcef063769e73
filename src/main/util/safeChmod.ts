import fs from 'node:fs'
import { errorCode } from '../../shared/errors.ts'

/** How Windows says that it does not honour permission bits. */
const WINDOWS_REFUSALS = new Set<string | undefined>(['EPERM', 'ENOSYS', 'ENOTSUP'])

/** Sets permission bits. Off Windows, a file is never left more open than asked without an error. */
export function safeChmodSync(target: string, mode: number): void {
  try {
    fs.chmodSync(target, mode)
  } catch (error) {
    if (process.platform !== 'win32' || !WINDOWS_REFUSALS.has(errorCode(error))) throw error
  }
}
