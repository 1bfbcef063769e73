/*
 * Stands in for the event cache with a plain array, while the links between meetings and events
 * are still read from the real database. Searches walk the array in the order given, so a test
 * decides the winner by ordering its events.
 */
import type { CachedEvent, EventCache } from '../../../src/main/keloApi/library/calendarLinks.ts'
import type { Connection } from '../../../src/main/store/database/sqlite.ts'

export function anEvent(eventId: string, startMs: number, minutes: number): CachedEvent {
  return {
    connectionId: 'work',
    eventId,
    title: `Событие ${eventId}`,
    startUtc: new Date(startMs).toISOString(),
    endUtc: new Date(startMs + minutes * 60_000).toISOString(),
  }
}

/** An event cache in which the first event that touches an interval is its best match. */
export function memoryCalendar(events: CachedEvent[], db: Connection): EventCache {
  const linked = db
    .prepare<[string, string, string], string>(
      'SELECT id FROM meetings WHERE calendar_connection_id = ? AND calendar_event_id = ? AND id <> ?',
    )
    .pluck()

  return {
    readCachedEvent: (_, eventId) => events.find((event) => event.eventId === eventId) ?? null,
    // ISO strings in UTC of equal length sort as text in time order. Both comparisons are strict:
    // an event that ends at 10:00 doesn't match an interval starting at 10:00.
    findOverlapInInterval: (start, end) =>
      events.find(({ startUtc, endUtc }) => startUtc < end && endUtc > start) ?? null,
    meetingLinkedToEvent: (connectionId, eventId, except = '') =>
      linked.get(connectionId, eventId, except),
  }
}
