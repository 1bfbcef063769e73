import { setTimeout as sleep } from 'node:timers/promises'

/** A writer that has to wait looks again after a few milliseconds. */
const MIN_REST_MS = 5

/** Does a little work, and then leaves the archive to the application for at least as long. */
export async function inTurn<T>(work: () => T): Promise<T> {
  const start = performance.now()
  const result = work()
  await sleep(Math.max(MIN_REST_MS, performance.now() - start))
  return result
}
