export type Unsubscribe = () => void
export type Subscribe<Args extends unknown[] = []> = (
  listener: (...args: Args) => void,
) => Unsubscribe

export interface Listeners<Args extends unknown[]> {
  add(listener: (...args: Args) => void): Unsubscribe
  /** Calls the listeners in the order in which they were added. */
  emit(...args: Args): void
  readonly size: number
}

/** A list of callbacks. Every `add` is a subscription of its own, even of the same function. */
export function createListeners<Args extends unknown[] = []>(): Listeners<Args> {
  const subscriptions = new Set<{ listener: (...args: Args) => void }>()

  return {
    add(listener) {
      const subscription = { listener }
      subscriptions.add(subscription)
      return () => void subscriptions.delete(subscription)
    },
    emit(...args) {
      for (const subscription of [...subscriptions]) {
        if (subscriptions.has(subscription)) subscription.listener(...args)
      }
    },
    get size() {
      return subscriptions.size
    },
  }
}

/** A listener whose failure is logged as `failure`, and keeps no other listener from running. */
export function guarded<Args extends unknown[]>(
  listener: (...args: Args) => void,
  failure: string,
): (...args: Args) => void {
  return (...args) => {
    try {
      listener(...args)
    } catch (error) {
      console.error(failure, error)
    }
  }
}
