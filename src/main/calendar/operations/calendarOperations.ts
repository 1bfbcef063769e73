/*
 * Wires the connections, the event cache and the sync together and exposes them as the operations
 * of the calendar channels. Changes to the connections go through one queue with a time limit,
 * while reads and refreshes run beside it. Reads are answered from the cache and may start a sync
 * for stale calendars. Whenever stored events change, links of meetings are recovered and the
 * affected meetings are pushed.
 */
import { cutText, MEETING_TITLE_MAX } from '@kelo/validation'
import type { CalendarIpcDeps } from '../../../shared/api/index.ts'
import type { PushFn } from '../../../shared/channels/index.ts'
import { createSerialQueue } from '../../../shared/serialQueue.ts'
import type { Connection } from '../../store/database/sqlite.ts'
import type { CalendarAdapter } from '../adapters/contract.ts'
import { attendeeNameSuggestions } from '../attendees.ts'
import type { ConnectionStore } from '../connections/connectionStore.ts'
import { createConnections } from '../connections/connections.ts'
import { createEventCache } from '../eventCache.ts'
import type { OwnAddressesIn } from '../ownAnswer.ts'
import { createSync } from '../sync.ts'
import { withTimeout } from '../timeBox.ts'
import { createConnect, refusal } from './connect.ts'
import { type CalendarMeetingLinks, linkOperations, recoverLinks } from './links.ts'

const MUTEX_SLOT_MS = 30_000
const FRESH_ANSWER_MS = 3000

interface CalendarDeps {
  db: Connection
  meetings: CalendarMeetingLinks
  connectionStore: ConnectionStore
  adapter: CalendarAdapter
  push: PushFn
  ownIn?: OwnAddressesIn
  now?: () => number
}

/** The operations behind the calendar channels. No answer holds an address or an error's text. */
export function createCalendarIpcDeps(deps: CalendarDeps): CalendarIpcDeps {
  const { db, meetings, connectionStore, adapter, push, ownIn, now = Date.now } = deps
  const connections = createConnections(db, connectionStore)
  const cache = createEventCache(db, ownIn)
  // Shared by the sync and by `disconnect`, since both can leave a meeting whose event is now to
  // be found in another calendar.
  function onEventsStored(): void {
    for (const meeting of recoverLinks(cache, meetings)) push('kelo:meetingStored', meeting)
  }
  const sync = createSync({ connections, cache, adapter, onEventsStored, push, now })
  const connect = createConnect({ connections, adapter, sync, now })

  const queue = createSerialQueue()
  // A slot is longer than the 20 s a probe may take, so a hanging server normally ends with the
  // probe's own reason, and the slot's limit is the last resort.
  const exclusive = <T>(change: () => T | Promise<T>) =>
    queue.run('connections', () => withTimeout(MUTEX_SLOT_MS, change))

  return {
    connect: (request) => exclusive(() => connect(request)).catch(() => refusal('unreachable')),

    listConnections: async () => connections.list(),

    rename: ({ connectionId, name }) =>
      exclusive(() => {
        if (!connections.renameConnection(connectionId, name)) return { status: 'not_found' }
        sync.pushEventsUpdated()
        return { status: 'ok' }
      }),

    disconnect: ({ connectionId }) =>
      exclusive(() => {
        if (!connections.get(connectionId)) return { status: 'not_found' }
        // The row is still there at this point, so a failure means that the secret or the row
        // could not be removed.
        if (!connections.disconnectCalendar(connectionId)) throw new Error('storage_unavailable')
        onEventsStored()
        sync.pushEventsUpdated()
        return { status: 'ok' }
      }),

    async refresh({ connectionId }) {
      const failure = await sync.syncConnection(connectionId)
      // Refreshes do not wait in the queue, so the connection may have been removed during the
      // sync. This has to be asked afterwards, before a status is written.
      if (!connections.get(connectionId)) return { status: 'not_found' }
      // Whoever asks for the events has to see that they did not come.
      if (failure === 'unreachable') connections.markFailed(connectionId, 'error')
      // A failed sync pushes nothing itself, yet open views have to read the new status.
      sync.pushEventsUpdated()
      return { status: failure ? 'error' : 'ok' }
    },

    async listEvents({ windowStartUtc, windowEndUtc }) {
      // Not awaited, so the cached events are returned at once. It has to start before
      // `isSyncInFlight` is asked, or the answer would say that nothing is on its way.
      void sync.syncStale()
      const span = { start: Date.parse(windowStartUtc), end: Date.parse(windowEndUtc) }
      return { occurrences: cache.readEventsInWindow(span), syncing: sync.isSyncInFlight() }
    },

    listEventsForDay: async ({ dateIso }) => ({ occurrences: cache.listEventsForDay(dateIso) }),

    async findOverlap({ instantUtc }) {
      const refreshed = sync.syncStale()
      // The event may have moved or been replaced since, but a slow server is no reason for no name.
      await withTimeout(FRESH_ANSWER_MS, () => refreshed).catch(() => {})
      let event = cache.findOverlapAtInstant(instantUtc)
      // With nothing in the cache there is no older answer to fall back on, so this waits for the
      // sync to end, beyond the 3 seconds, and looks once more.
      if (!event) {
        await refreshed
        event = cache.findOverlapAtInstant(instantUtc)
      }
      if (!event) return { matched: false }
      const { connectionId, eventId, attendeeCount } = event
      const title = cutText(event.title.trim(), MEETING_TITLE_MAX)
      return { matched: true, connectionId, eventId, title, attendeeCount }
    },

    // A meeting without a linked event gets an empty list.
    speakerNameSuggestions: async ({ meetingId }) =>
      attendeeNameSuggestions(cache.linkedEventAttendees(meetingId) ?? []),

    ...linkOperations(cache, meetings),
  }
}
