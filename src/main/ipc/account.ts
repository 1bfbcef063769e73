/*
 * Passes account calls on to a bridge that may be absent.
 */
import { verifyEmailCodeSchema } from '@kelo/validation'
import type { AccountBridge } from '../../shared/api/index.ts'
import type { SomeHandlers } from './handlers.ts'

export function accountHandlers(account: AccountBridge | undefined) {
  // Checked on each call, so the handlers can be built without a bridge and only using them
  // throws.
  function service(): AccountBridge {
    if (!account) throw new Error('Kelo IPC: account calls are not available')
    return account
  }

  return {
    'kelo:account:verifyEmailCode': (payload) =>
      service().verifyEmailCode(verifyEmailCodeSchema.parse(payload).code),
    'kelo:account:hasSession': () => service().hasSession(),
  } satisfies SomeHandlers
}
