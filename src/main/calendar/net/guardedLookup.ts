import type { LookupFunction } from 'node:net'
import type { Network } from '../../shell/shell.ts'
import { isBlockedAddress } from './blockedAddresses.ts'
import { SafeHttpError } from './safeHttpError.ts'

/**
 * The resolver of every connection. The socket goes to the very addresses that were judged, so a
 * name cannot pass as public and then be resolved again into a private network.
 */
export function guardedLookup(lookup: Network['lookup']): LookupFunction {
  return async (host, options, answer) => {
    // The resolver's own error names the host, so it is dropped.
    const addresses = await lookup(host).catch(() => [])
    const [first] = addresses

    if (!first) answer(new SafeHttpError('unreachable'), [])
    else if (addresses.some(({ address }) => isBlockedAddress(address))) {
      answer(new SafeHttpError('blocked'), [])
    } else if (options.all) answer(null, addresses)
    else answer(null, first.address, first.family)
  }
}
