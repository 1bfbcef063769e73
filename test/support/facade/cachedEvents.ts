/*
 * Builds calendar events and loads them into the real event cache of a given database.
 * `cacheHolding` makes sure that the connection row exists, then replaces the window of that one
 * connection, whose id `anEvent` also puts into its events.
 */
import { createEventCache, toWindow } from '../../../src/main/calendar/eventCache.ts'
import type { Connection } from '../../../src/main/store/database/sqlite.ts'
import type { LinkedEvent } from '../../../src/main/store/operations/annotations.ts'
import { MINUTE_MS } from '../../../src/shared/time.ts'

const CONNECTION_ID = 'work'

export function anEvent(eventId: string, startMs: number, minutes: number): LinkedEvent {
  return {
    connectionId: CONNECTION_ID,
    eventId,
    title: `Событие ${eventId}`,
    startUtc: new Date(startMs).toISOString(),
    endUtc: new Date(startMs + minutes * MINUTE_MS).toISOString(),
  }
}

export function addConnection(db: Connection, connectionId: string): void {
  // Opening the cache again on the same database repeats this insert. The id already taken makes
  // it a no-op, not an error.
  db.prepare(
    `INSERT OR IGNORE INTO calendar_connections
       (connection_id, transport, name, host, address_key, status, created_at)
     VALUES (@connectionId, 'ics', '', '', @connectionId, 'connected', '')`,
  ).run({ connectionId })
}

/** The real event cache, after one sync of a calendar that holds these events. */
export function cacheHolding(events: LinkedEvent[], db: Connection) {
  addConnection(db, CONNECTION_ID)
  const cache = createEventCache(db)
  const busy = { isAllDay: false, status: 'confirmed', showAs: 'busy' } as const
  // The cache takes full occurrences, so every event is stored as a confirmed, timed, busy one
  // without attendees.
  const occurrences = events.map((event) => ({ ...event, ...busy, attendees: [] }))
  cache.replaceWindow(CONNECTION_ID, toWindow({ start: 0, end: 0 }), occurrences)
  return cache
}
