/*
 * Keeps the latest search terms in browser storage, newest first and six at most.
 */
import { jsonStrings } from '../../../../shared/json.ts'
import { readStored, removeStored, writeStored } from '../../lib/browser/storage.ts'

const RECENTS_KEY = 'kelo.search.recents'
const MAX_RECENTS = 6

export function readRecentQueries(): string[] {
  return jsonStrings(readStored(RECENTS_KEY))
}

export function rememberQuery(query: string): void {
  // Taking out an equal query first moves a repeated one to the front.
  const others = readRecentQueries().filter((other) => other !== query)
  writeStored(RECENTS_KEY, JSON.stringify([query, ...others].slice(0, MAX_RECENTS)))
}

export function forgetQueries(): void {
  removeStored(RECENTS_KEY)
}
