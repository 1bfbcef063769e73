import type { Meeting } from '@kelo/shared-types'
import { type UIEvent, useState } from 'react'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { useAppState } from '../../state/useApp.ts'

/** Enough cards to fill a tall window. */
const BATCH = 20
/** From one card's top to the next one's, when neither a title nor the tags wrap. */
const CARD_PITCH_PX = 119

/**
 * Cards are drawn as the scrolling comes near them and then stay, so that entering and leaving the
 * library cost the same at any length. `restPx` is the room that the others will take.
 */
export function useDrawnCards(meetings: Meeting[]) {
  const [reached, setReached] = useState(BATCH)
  const guideNeedsDemo = useAppState((state) => state.coach === 'demo')
  const upToDemo = guideNeedsDemo ? meetings.findIndex(({ id }) => id === DEMO_MEETING_ID) + 1 : 0
  const drawn = meetings.slice(0, Math.max(reached, upToDemo))

  return {
    drawn,
    restPx: (meetings.length - drawn.length) * CARD_PITCH_PX,
    onScroll({ currentTarget: { scrollTop, clientHeight } }: UIEvent) {
      const near = (scrollTop + 2 * clientHeight) / CARD_PITCH_PX
      setReached((count) => Math.max(count, BATCH * Math.ceil(near / BATCH)))
    },
  }
}
