import type { AnnouncementPublication } from '@kelo/validation'
import type { AnnouncementSnapshot } from '../../../shared/api/index.ts'
import { createGeneration } from '../../../shared/generation.ts'
import { createStore } from '../lib/store.ts'
import { samePublication } from './publication.ts'

interface Shown {
  /** Null without a valid snapshot. */
  campaigns: AnnouncementPublication[] | null
  card: AnnouncementPublication | null
  /** A dismissed strip, for as long as it fades out. */
  leavingStrip: AnnouncementPublication | null
}

export function stripOf({ campaigns, leavingStrip }: Shown): AnnouncementPublication | undefined {
  return leavingStrip ?? campaigns?.find(({ content }) => content.format === 'strip')
}

/** What is on show, and until when. It knows nothing of the main process. */
export function createBoard() {
  const store = createStore<Shown>({ campaigns: null, card: null, leavingStrip: null })
  const visualEpoch = createGeneration()
  // On the monotonic clock, so that setting the computer's time moves nothing.
  let snapshotDeadline = 0
  let expiry: ReturnType<typeof setTimeout> | undefined

  /** Ends the fade of a strip, and forbids one to a dismissal that is still under way. */
  function cancelVisualExit(): void {
    visualEpoch.next()
    store.set({ leavingStrip: null })
  }

  function clear(): void {
    clearTimeout(expiry)
    snapshotDeadline = 0
    visualEpoch.next()
    store.set({ campaigns: null, card: null, leavingStrip: null })
  }

  return {
    store,
    clear,
    cancelVisualExit,
    watchVisuals: visualEpoch.current,
    isValid: () => performance.now() < snapshotDeadline,
    showCard: (card: AnnouncementPublication) => store.set({ card }),
    hideCard: () => store.set({ card: null }),
    endExit: () => store.set({ leavingStrip: null }),

    apply({ campaigns, expiresInMs }: AnnouncementSnapshot): void {
      snapshotDeadline = performance.now() + expiresInMs
      clearTimeout(expiry)
      expiry = setTimeout(clear, expiresInMs)

      const { leavingStrip } = store.get()
      const isRevised = campaigns.some(
        (one) => one.campaignId === leavingStrip?.campaignId && !samePublication(one, leavingStrip),
      )
      store.set({ campaigns, leavingStrip: isRevised ? null : leavingStrip })
    },

    /** Another revision that has taken the publication's place meanwhile stays. */
    remove(publication: AnnouncementPublication, { fade }: { fade: boolean }): void {
      const isIt = (other: AnnouncementPublication) => samePublication(other, publication)
      const { campaigns, card, leavingStrip } = store.get()
      const fades = fade && publication.content.format === 'strip' && campaigns?.some(isIt)
      store.set({
        campaigns: campaigns?.filter((other) => !isIt(other)) ?? null,
        card: card && isIt(card) ? null : card,
        leavingStrip: fades ? publication : leavingStrip,
      })
    },
  }
}
