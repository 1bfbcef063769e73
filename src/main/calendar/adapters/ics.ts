/*
 * Downloads a feed and, for a listing, parses it and expands its events into the window. Both
 * methods go through `fetchFeed`, so a bad link fails them alike.
 */
import { groupAndExpand } from '../ical/expand.ts'
import { parseICalendarText } from '../ical/parse.ts'
import type { Http } from '../net/safeHttp.ts'
import type { CalendarAdapter, IcsSource } from './contract.ts'
import { CalendarSyncError, statusToError, toSyncError } from './syncError.ts'

/** A calendar published as one file behind a link. It does not say who the user is. */
export function createIcsAdapter(http: Http): CalendarAdapter<IcsSource> {
  async function fetchFeed({ url }: IcsSource): Promise<string> {
    const { status, body } = await http
      .request(url, { redirect: { mode: 'any-https' } })
      .catch((error: unknown) => Promise.reject(toSyncError(error)))

    // Judged before the body, so a 404 page gives `not_found` and not `not_calendar`.
    const failure = statusToError(status)
    if (failure) throw failure
    // A web page can come with status 200 too.
    if (!body.includes('BEGIN:VCALENDAR')) throw new CalendarSyncError('not_calendar')
    return body
  }

  return {
    async listOccurrences(source, window) {
      return groupAndExpand(parseICalendarText(await fetchFeed(source)), window)
    },
    // Downloads the whole feed but does not parse it.
    async probe(source) {
      await fetchFeed(source)
    },
  }
}
