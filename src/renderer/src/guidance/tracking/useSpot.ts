import { useMemo, useSyncExternalStore } from 'react'
import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { isSame } from '../../lib/store.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { Draw, Spot } from './follow.ts'

/**
 * Runs `track` until it changes, and gives the spot that it last drew. As an external store, a
 * move is rendered within the frame that measured it, and a control at rest renders nothing.
 */
export function useSpot(track: (draw: Draw) => Unsubscribe | undefined): Spot | null {
  const source = useMemo(() => {
    let spot: Spot | null = null
    return {
      get: () => spot,
      subscribe: (render: () => void) =>
        teardownOf(
          track((next) => {
            if (isSame(next, spot)) return
            spot = next
            render()
          }),
        ),
    }
  }, [track])
  return useSyncExternalStore(source.subscribe, source.get)
}
