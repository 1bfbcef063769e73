import type { WordTs } from '../records.ts'

const ASR_CACHE_MAX = 8
const ASR_CACHE_TTL_MS = 300_000

/** Keeps a meeting's words from its recognition until its speakers arrive a little later. */
export function createWordCache() {
  const entries = new Map<string, { words: WordTs[]; storedAt: number }>()
  const isFresh = (storedAt: number) => Date.now() - storedAt <= ASR_CACHE_TTL_MS

  return {
    store(meetingId: string, words: WordTs[]): void {
      if (words.length === 0) return
      entries.delete(meetingId)
      // Oldest first, so the expired entries go before any that is still of use.
      for (const [id, { storedAt }] of entries) {
        if (!isFresh(storedAt) || entries.size >= ASR_CACHE_MAX) entries.delete(id)
      }
      entries.set(meetingId, { words, storedAt: Date.now() })
    },

    /** An entry serves once. */
    take(meetingId: string): WordTs[] | undefined {
      const entry = entries.get(meetingId)
      entries.delete(meetingId)
      return entry && isFresh(entry.storedAt) ? entry.words : undefined
    },
  }
}
