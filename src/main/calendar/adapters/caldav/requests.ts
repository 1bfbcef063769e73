/*
 * Builds the WebDAV and CalDAV requests for one listing or probe and sends them through the
 * injected `Http`. `createDavClient` fixes method, depth, body and credentials up front, so a
 * caller passes only a URL. It gets the raw response back unless the login is refused;
 * `failIfTroubled` is a separate check that the client does not run itself.
 */
import type { TimeWindow } from '../../ical/expand.ts'
import { toIcsUtc } from '../../ical/rule.ts'
import type { SafeResponse } from '../../net/exchange.ts'
import type { Credentials, Http } from '../../net/safeHttp.ts'
import { CalendarSyncError, isRefusal } from '../syncError.ts'

export const MULTI_STATUS = 207

/**
 * Binds the prefixes D and C for the bodies below. A server may answer with other prefixes, so the
 * scanner matches local names.
 */
const NAMESPACES = 'xmlns:D="DAV:" xmlns:C="urn:ietf:params:xml:ns:caldav"'

const propfindBody = (properties: string) =>
  `<?xml version="1.0"?><D:propfind ${NAMESPACES}><D:prop>${properties}</D:prop></D:propfind>`

/**
 * Asks for just the properties that `readDescription` looks up.
 */
const DISCOVERY_BODY = propfindBody(
  '<D:resourcetype/><D:current-user-principal/><C:calendar-home-set/>',
)
const CHILDREN_BODY = propfindBody('<D:resourcetype/><C:supported-calendar-component-set/>')

function calendarQueryBody({ windowStartUtc, windowEndUtc }: TimeWindow): string {
  return `<?xml version="1.0" encoding="utf-8"?>
<C:calendar-query ${NAMESPACES}>
  <D:prop><D:getetag/><C:calendar-data/></D:prop>
  <C:filter>
    <C:comp-filter name="VCALENDAR">
      <C:comp-filter name="VEVENT">
        <C:time-range start="${toIcsUtc(windowStartUtc)}" end="${toIcsUtc(windowEndUtc)}"/>
      </C:comp-filter>
    </C:comp-filter>
  </C:filter>
</C:calendar-query>`
}

interface DavClientDeps {
  http: Http
  credentials: Credentials
  window: TimeWindow
  /** The call has failed or run out of time, and nobody waits for further answers. */
  isOver(): boolean
}

export type DavClient = ReturnType<typeof createDavClient>

/** The three questions of one listing or probe. A refused login fails any of them. */
export function createDavClient({ http, credentials, window, isOver }: DavClientDeps) {
  const asking = (method: string, depth: '0' | '1', body: string) => async (url: URL) => {
    // Checked only before sending: a request already under way is not stopped from here.
    if (isOver()) throw new CalendarSyncError('unreachable')
    const response = await http.request(url.href, {
      method,
      headers: { 'Content-Type': 'application/xml; charset=utf-8', Depth: depth },
      body,
      redirect: { mode: 'same-origin', credentials },
    })
    if (isRefusal(response.status)) throw new CalendarSyncError('auth')
    return response
  }

  // Depth 0 asks about the address itself, depth 1 takes in its direct children too. The REPORT
  // body is built once, so one client's queries all cover the same window.
  return {
    describe: asking('PROPFIND', '0', DISCOVERY_BODY),
    listChildren: asking('PROPFIND', '1', CHILDREN_BODY),
    queryEvents: asking('REPORT', '1', calendarQueryBody(window)),
  }
}

/** A server's passing trouble must not read as "no events", which would empty the cache. */
export function failIfTroubled({ status }: SafeResponse): void {
  // A 404 passes, as a 207 does, so the caller still has to tell those apart.
  if (status === 408 || status === 429 || status >= 500) throw new CalendarSyncError('unreachable')
}
