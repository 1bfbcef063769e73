import { createGeneration } from '../../../shared/generation.ts'

/** How far a value of the service is that the page loads once and keeps. */
export type LoadState = 'none' | 'loading' | 'loaded' | 'failed' | 'retrying'

/** The failure stays on screen while it is retried. */
export const hasFailed = (state: LoadState) => state === 'failed' || state === 'retrying'

/** After this long a load counts as failed, though its answer is still welcome. */
const PATIENCE_MS = 15_000

interface Slot<T> {
  load(): Promise<T>
  /** Undefined until something is there. */
  read(): T | undefined
  write(value: T): void
  /** Called only while nothing is there. */
  mark?(state: 'loading' | 'failed'): void
}

/** Of requests whose answers may overtake each other, tells whose answer is the newest so far. */
function createOrder() {
  let asked = 0
  let newest = 0
  return function begin(): () => boolean {
    const mine = ++asked
    return function isNewest() {
      newest = Math.max(newest, mine)
      return newest === mine
    }
  }
}

/**
 * Keeps one value of the service. A failed load is no answer: whoever needs the value next has it
 * asked for again. An answer never replaces one that was asked for later, nor a change made since.
 */
export function createLoaded<T>({ load, read, write, mark }: Slot<T>) {
  const owners = createGeneration()
  const changes = createGeneration()
  const orderOfLoads = createOrder()
  const orderOfChanges = createOrder()
  let running: Promise<T> | undefined
  /** What is there has to be asked for anew. */
  let isOutdated = false

  async function ask(): Promise<T> {
    const isSameOwner = owners.current()
    const isUnchanged = changes.current()
    const isNewest = orderOfLoads()
    const value = await load()
    if (!isSameOwner()) return value
    // The service may have answered before it made the change.
    if (!isUnchanged()) return ask()
    if (isNewest()) {
      isOutdated = false
      write(value)
    }
    return value
  }

  function reload(): Promise<T> {
    isOutdated = true
    if (read() === undefined) mark?.('loading')
    const tooLate = Promise.withResolvers<never>()
    const patience = setTimeout(() => tooLate.reject(new Error('no answer yet')), PATIENCE_MS)
    const request = Promise.race([ask(), tooLate.promise])
    running = request

    function stopWaiting(): void {
      clearTimeout(patience)
      if (running !== request) return
      running = undefined
      if (read() === undefined) mark?.('failed')
    }
    request.then(stopWaiting, stopWaiting)
    return request
  }

  async function get(): Promise<T> {
    const value = isOutdated ? undefined : read()
    return value ?? running ?? reload()
  }

  return {
    /** What is there, or the load under way, or a new one. */
    get,
    /** Asks anew, even if something is there. */
    reload,

    /** Rejects only if the change itself does. `apply` brings what is there up to date with it. */
    async change<R>(request: Promise<R>, apply: (value: T, result: R) => T): Promise<void> {
      const isSameOwner = owners.current()
      const isNewest = orderOfChanges()
      const result = await request
      if (!isSameOwner()) return
      changes.next()
      // Only the service knows whether it made this change before a newer one that has been applied.
      const value = isNewest() ? read() : undefined
      if (value !== undefined) write(apply(value, result))
      // Its failure shows where the value is missing.
      else reload().catch(() => {})
    },

    /** From now on the value is somebody else's, and no earlier answer counts. */
    reset(): void {
      owners.next()
      running = undefined
      isOutdated = false
    },
  }
}
