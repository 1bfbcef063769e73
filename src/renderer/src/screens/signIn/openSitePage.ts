/*
 * Opens a path through `kelo.openExternal` and logs a failure.
 */
import { kelo } from '../../kelo.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'

export function openSitePage(path: string): void {
  kelo.openExternal(path).catch(logFailure('openExternal'))
}
