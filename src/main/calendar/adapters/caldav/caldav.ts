/*
 * Joins discovery, event queries and expansion into the adapter for CalDAV accounts. Both of its
 * methods run through `withBudget`, which makes a client for that one call, limits its time and
 * turns whatever is thrown into a sync error.
 */
import { DAY_MS } from '../../../../shared/time.ts'
import { groupAndExpand, type TimeWindow } from '../../ical/expand.ts'
import type { Http } from '../../net/safeHttp.ts'
import { withTimeout } from '../../timeBox.ts'
import type { CalDavSource, CalendarAdapter } from '../contract.ts'
import { toSyncError } from '../syncError.ts'
import { discover } from './discovery.ts'
import { fetchEvents } from './events.ts'
import { createDavClient, type DavClient } from './requests.ts'

const SYNC_BUDGET_MS = 60_000

/** A CalDAV account (RFC 4791). Every call discovers its calendars anew. */
export function createCaldavAdapter(http: Http): CalendarAdapter<CalDavSource> {
  async function withBudget<T>(
    { serverUrl, username, password }: CalDavSource,
    window: TimeWindow,
    work: (dav: DavClient, start: URL) => Promise<T>,
  ): Promise<T> {
    // The client reads this flag through a function, so work that outlives the timeout sees the
    // change and sends no further requests.
    let isOver = false
    const credentials = { username, password }
    const dav = createDavClient({ http, credentials, window, isOver: () => isOver })
    try {
      // The `await` matters: without it `finally` would set `isOver` while the work is still
      // running, and `catch` would miss its errors.
      return await withTimeout(SYNC_BUDGET_MS, () => work(dav, new URL(serverUrl)))
    } catch (error) {
      throw toSyncError(error)
    } finally {
      isOver = true
    }
  }

  return {
    listOccurrences: (source, window) =>
      withBudget(source, window, async (dav, start) => {
        const { events, truncated } = await fetchEvents(dav, await discover(dav, start))
        const expanded = await groupAndExpand(events, { ...window, selfEmail: source.username })
        return { ...expanded, truncated: truncated || expanded.truncated }
      }),

    async probe(source) {
      const windowStartUtc = new Date().toISOString()
      const windowEndUtc = new Date(Date.now() + DAY_MS).toISOString()
      // Discovery throws when it finds no calendar, so finishing is the whole answer.
      await withBudget(source, { windowStartUtc, windowEndUtc }, discover)
    },
  }
}
