import type { WordTs } from '../records.ts'

/** Some thirty hours of speech, and as many megabytes. */
const MAX_WORDS = 300_000

/** Keeps the words of new transcripts until their speakers arrive, however long that takes. */
export function createWordCache() {
  const entries = new Map<string, WordTs[]>()

  return {
    store(meetingId: string, words: WordTs[] | undefined): void {
      if (!words) return
      entries.delete(meetingId)
      entries.set(meetingId, words)

      let kept = 0
      for (const [id, { length }] of [...entries].reverse()) {
        kept += length
        if (kept > MAX_WORDS && id !== meetingId) entries.delete(id)
      }
    },

    /** An entry serves once. */
    take(meetingId: string): WordTs[] | undefined {
      const words = entries.get(meetingId)
      entries.delete(meetingId)
      return words
    },
  }
}
