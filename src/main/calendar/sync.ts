import { CALENDAR_SYNC_WINDOW_DAYS, type CalendarConnectionSummary } from '@kelo/validation'
import type { PushFn } from '../../shared/channels/index.ts'
import { addDays, startOfWeekMonday } from '../../shared/localDays.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import type { CalendarAdapter, Transport } from './adapters/contract.ts'
import { CalendarSyncError, type CalendarSyncErrorReason } from './adapters/syncError.ts'
import type { CalendarConnectionStatus, Connections } from './connections/connections.ts'
import { type EventCache, toWindow } from './eventCache.ts'
import type { ExpandResult, TimeWindow } from './ical/expand.ts'
import { safeErrorSummary } from './safeErrorSummary.ts'

const STALE_MS = 5 * MINUTE_MS

type FailureReason = CalendarSyncErrorReason | 'secret_unreadable' | 'secret_missing' | 'unknown'

interface SyncDeps {
  connections: Connections
  cache: Pick<EventCache, 'replaceWindow' | 'listLostLinks'>
  adapter: Pick<CalendarAdapter, 'listOccurrences'>
  /** Called after a connection's events have been replaced. */
  onEventsStored(): void
  push: PushFn
  now: () => number
}

/**
 * The whole weeks that the calendar screen can open. The day more on each side is for all-day
 * events, which are stored by UTC dates.
 */
function getSyncWindow(now: number): TimeWindow {
  const { before, after } = CALENDAR_SYNC_WINDOW_DAYS
  const firstMonday = startOfWeekMonday(addDays(new Date(now), -before))
  const lastMonday = startOfWeekMonday(addDays(new Date(now), after))
  return toWindow({
    start: addDays(firstMonday, -1).getTime(),
    end: addDays(lastMonday, 8).getTime(),
  })
}

/** A feed that is gone has been given a new link, which only the user can supply. */
function statusForFailure(transport: Transport, reason: FailureReason): CalendarConnectionStatus {
  const userMustAct =
    reason === 'auth' ||
    reason === 'secret_missing' ||
    (transport === 'ics' && reason === 'not_found')
  return userMustAct ? 'needs-reauth' : 'error'
}

export type Sync = ReturnType<typeof createSync>

/** Keeps the cache in step with the servers. It has no timer: only the user's doings start it. */
export function createSync({ connections, cache, adapter, onEventsStored, push, now }: SyncDeps) {
  const inFlight = new Map<string, Promise<FailureReason | undefined>>()
  const lastTriggered = new Map<string, number>()
  /** The feeds that have been searched for the events of meetings whose calendar is gone. */
  const lookedBack = new Set<string>()

  function pushEventsUpdated(window = getSyncWindow(now())): void {
    push('kelo:calendar:eventsUpdated', window)
  }

  async function fetchWindow(
    id: string,
    window: TimeWindow,
  ): Promise<ExpandResult | FailureReason> {
    const secret = connections.secretOf(id)
    if (!secret) return connections.canReadSecrets() ? 'secret_missing' : 'secret_unreadable'
    try {
      return await adapter.listOccurrences(secret, window)
    } catch (error) {
      return error instanceof CalendarSyncError ? error.reason : 'unknown'
    }
  }

  async function doSync(id: string): Promise<FailureReason | undefined> {
    const connection = connections.get(id)
    if (!connection) return undefined
    const revision = connections.revisionOf(id)
    const window = getSyncWindow(now())
    const { windowStartUtc } = window
    // A new link may stand for a dead one. A feed comes whole, with the events of older meetings.
    const looksBack = connection.transport === 'ics' && !lookedBack.has(id)
    const lost = looksBack ? cache.listLostLinks(windowStartUtc) : []
    const from = lost[0]?.startUtc ?? windowStartUtc
    const outcome = await fetchWindow(id, { ...window, windowStartUtc: from })

    // What an old password fetched says nothing about a connection that was repaired or removed.
    if (connections.revisionOf(id) !== revision) return undefined

    if (typeof outcome === 'string') {
      console.error(`Kelo: calendar sync failed for connection ${id}: ${outcome}`)
      // A computer that wakes has no network yet. That says nothing about the calendar.
      if (outcome === 'unreachable') lastTriggered.delete(id)
      else connections.markFailed(id, statusForFailure(connection.transport, outcome))
      return outcome
    }
    if (lost.length > 0) {
      lookedBack.add(id)
      // Years of events may have left no room for those that are on now.
      if (outcome.truncated) return doSync(id)
    }
    const occurrences = outcome.occurrences.filter(
      ({ eventId, endUtc }) =>
        endUtc > windowStartUtc || lost.some((link) => link.eventId === eventId),
    )
    cache.replaceWindow(id, window, occurrences)
    onEventsStored()
    connections.markSynced(id, { at: new Date(now()).toISOString(), truncated: outcome.truncated })
    pushEventsUpdated(window)
    return undefined
  }

  /** Joins the connection's running sync, if there is one. Resolves with why the fetch failed. */
  function syncConnection(id: string): Promise<FailureReason | undefined> {
    const sync = inFlight.get(id) ?? doSync(id).finally(() => inFlight.delete(id))
    inFlight.set(id, sync)
    return sync
  }

  function isDue({ connectionId, status, lastSyncedAt }: CalendarConnectionSummary): boolean {
    // A time still to come was written while the clock was ahead.
    const distance = (at: number) => Math.abs(now() - at)
    const isStale =
      status === 'error' || distance(lastSyncedAt ? Date.parse(lastSyncedAt) : 0) > STALE_MS
    const wasJustTried = distance(lastTriggered.get(connectionId) ?? 0) < STALE_MS
    return status !== 'needs-reauth' && isStale && !wasJustTried
  }

  return {
    syncConnection,
    pushEventsUpdated,
    /** One connection's failure neither stops nor fails the others. */
    async syncAll(): Promise<void> {
      await Promise.allSettled(connections.list().map((row) => syncConnection(row.connectionId)))
    },
    isSyncInFlight: () => inFlight.size > 0,

    /** Resolves once no fetch is under way. Never rejects. */
    async syncStale(): Promise<void> {
      const due = connections.list().filter(isDue)
      for (const { connectionId: id } of due) {
        lastTriggered.set(id, now())
        syncConnection(id).catch((error: unknown) => {
          const summary = safeErrorSummary(error)
          console.error(`Kelo: background calendar sync failed for connection ${id}: ${summary}`)
        })
      }
      await Promise.allSettled(inFlight.values())
    },
  }
}
