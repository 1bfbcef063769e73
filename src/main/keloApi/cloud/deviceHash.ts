import { createHash } from 'node:crypto'

/** The SHA-256 of the machine's identifier, read at most once. The identifier is never kept. */
export function createDeviceHash(readMachineId: () => string): () => string | undefined {
  let computed: { hash: string | undefined } | undefined

  function compute() {
    try {
      return createHash('sha256').update(readMachineId()).digest('hex')
    } catch {
      // A container may have no identifier, and signing in works without the hash.
      return undefined
    }
  }

  return () => {
    computed ??= { hash: compute() }
    return computed.hash
  }
}
