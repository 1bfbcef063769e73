import type { SafeResponse } from '../../net/exchange.ts'
import { CalendarSyncError, isMissing } from '../syncError.ts'
import { type Description, readCalendars, readDescription } from './multistatus.ts'
import { type DavClient, failIfTroubled, MULTI_STATUS } from './requests.ts'

const WELL_KNOWN_PATH = '/.well-known/caldav'

/** Not 500 or 501, with which a server may say that it does not know the method. */
const BUSY_STATUSES = new Set([408, 429, 502, 503, 504])

/** The calendars behind an address, which may be anything from the server's root to one of them. */
export async function discover(dav: DavClient, start: URL): Promise<URL[]> {
  let wasBusy = false
  async function describe(url: URL): Promise<Description> {
    const response = await dav.describe(url)
    wasBusy ||= BUSY_STATUSES.has(response.status)
    return descriptionIn(response, url)
  }

  const atStart = await describe(start)
  if (atStart.isCalendar) return [start]

  const homeSet =
    (await homeFromProps(dav, atStart)) ??
    (await homeFromProps(dav, await describe(new URL(WELL_KNOWN_PATH, start))))
  const calendars = homeSet ? await listCollections(dav, homeSet) : []
  if (calendars.length > 0) return calendars

  // A query to an account's root may succeed with no events, which would empty the cache.
  if (wasBusy) throw new CalendarSyncError('unreachable')

  // Some servers describe nothing, and yet answer queries at the address that they hand out.
  const { status } = await dav.queryEvents(start)
  if (status === MULTI_STATUS) return [start]
  throw new CalendarSyncError(isMissing(status) ? 'not_found' : 'protocol')
}

function descriptionIn({ status, body }: SafeResponse, base: URL): Description {
  return status === MULTI_STATUS ? readDescription(body, base) : { isCalendar: false }
}

async function homeFromProps(dav: DavClient, { homeSet, principal }: Description) {
  if (homeSet || !principal) return homeSet
  const response = await dav.describe(principal)
  failIfTroubled(response)
  return descriptionIn(response, principal).homeSet
}

async function listCollections(dav: DavClient, homeSet: URL): Promise<URL[]> {
  const response = await dav.listChildren(homeSet)
  failIfTroubled(response)
  return response.status === MULTI_STATUS ? readCalendars(response.body, homeSet) : []
}
