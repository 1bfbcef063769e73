import { kelo } from '../../kelo.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'

/** Opens a page of the website or a contact. Nothing on screen depends on how that ends. */
export function openExternal(target: string): void {
  kelo.openExternal(target).catch(logFailure('openExternal'))
}
