import type { ListedMeeting } from '@kelo/shared-types'
import { type UIEvent, useState, useSyncExternalStore } from 'react'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { onWindow } from '../../lib/teardown.ts'
import { useAppState } from '../../state/useApp.ts'

const BATCH = 20
/** From one card's top to the next one's, when neither a title nor the tags wrap. */
const CARD_PITCH_PX = 119

/** How many cards reach to a window's height below the one that ends at `bottom`. */
function cardsNear(bottom: number, height: number): number {
  return BATCH * Math.ceil((bottom + height) / CARD_PITCH_PX / BATCH)
}

const subscribeToResize = (listener: () => void) => onWindow('resize', listener)
const cardsOfWindow = () => cardsNear(window.innerHeight, window.innerHeight)

/**
 * Cards are drawn as the scrolling comes near them and then stay, so that entering and leaving the
 * library cost the same at any length. `restPx` is the room that the others will take.
 */
export function useDrawnCards(meetings: ListedMeeting[]) {
  const atTop = useSyncExternalStore(subscribeToResize, cardsOfWindow)
  const [reached, setReached] = useState(0)
  const guideNeedsDemo = useAppState((state) => state.coach === 'demo')
  const upToDemo = guideNeedsDemo ? meetings.findIndex(({ id }) => id === DEMO_MEETING_ID) + 1 : 0
  const drawn = meetings.slice(0, Math.max(atTop, reached, upToDemo))

  return {
    drawn,
    restPx: (meetings.length - drawn.length) * CARD_PITCH_PX,
    onScroll({ currentTarget: { scrollTop, clientHeight } }: UIEvent) {
      setReached((count) => Math.max(count, cardsNear(scrollTop + clientHeight, clientHeight)))
    },
  }
}
