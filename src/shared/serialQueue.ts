export interface SerialQueue {
  /** Runs `task` once every earlier task of the same key has settled, failed ones included. */
  run<T>(key: string, task: () => T | Promise<T>): Promise<T>
  /** Resolves when no task of `key` (without one, of any key) is waiting or running. */
  idle(key?: string): Promise<void>
}

/** Orders work per key; tasks of different keys run side by side. */
export function createSerialQueue(): SerialQueue {
  const tails = new Map<string, Promise<void>>()

  return {
    run(key, task) {
      const result = (tails.get(key) ?? Promise.resolve()).then(task)
      const release = () => {
        if (tails.get(key) === tail) tails.delete(key)
      }
      const tail = result.then(release, release)
      tails.set(key, tail)
      return result
    },

    async idle(key) {
      while (key === undefined ? tails.size > 0 : tails.has(key)) {
        await (key === undefined ? Promise.all(tails.values()) : tails.get(key))
      }
    },
  }
}
