import { readStored, removeStored, writeStored } from '../../lib/browser/storage.ts'

const RECENTS_KEY = 'kelo.search.recents'
const MAX_RECENTS = 6

export function readRecentQueries(): string[] {
  try {
    const stored: unknown = JSON.parse(readStored(RECENTS_KEY) ?? '[]')
    return Array.isArray(stored) ? stored.filter((query) => typeof query === 'string') : []
  } catch {
    // A damaged list counts as none, and the next search writes a new one.
    return []
  }
}

export function rememberQuery(query: string): void {
  const others = readRecentQueries().filter((other) => other !== query)
  writeStored(RECENTS_KEY, JSON.stringify([query, ...others].slice(0, MAX_RECENTS)))
}

export function forgetQueries(): void {
  removeStored(RECENTS_KEY)
}
