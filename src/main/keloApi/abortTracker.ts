/** Lets work in flight be stopped by the key that it was started under. */
export function createAbortTracker() {
  const controllers = new Map<string, AbortController>()

  return {
    /** The key can be aborted from the moment of this call until `work` has settled. */
    async track<T>(key: string, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
      const controller = new AbortController()
      controllers.set(key, controller)
      try {
        return await work(controller.signal)
      } finally {
        controllers.delete(key)
      }
    },

    abort(key: string): void {
      controllers.get(key)?.abort()
    },

    abortAll(): void {
      for (const controller of controllers.values()) controller.abort()
    },
  }
}

export type AbortTracker = ReturnType<typeof createAbortTracker>
