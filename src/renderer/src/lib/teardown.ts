import type { Unsubscribe } from '../../../shared/listeners.ts'

/** One teardown for many. A subscription to a bridge object that the page lacks is undefined. */
export function teardownOf(...teardowns: (Unsubscribe | undefined)[]): Unsubscribe {
  return () => {
    for (const teardown of teardowns) teardown?.()
  }
}

export function onWindow<Type extends keyof WindowEventMap>(
  type: Type,
  listener: (event: WindowEventMap[Type]) => void,
): Unsubscribe {
  window.addEventListener(type, listener)
  return () => window.removeEventListener(type, listener)
}
