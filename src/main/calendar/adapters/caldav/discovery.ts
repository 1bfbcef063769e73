import type { SafeResponse } from '../../net/safeHttp.ts'
import { CalendarSyncError, isMissing } from '../syncError.ts'
import { type Description, readCalendars, readDescription } from './multistatus.ts'
import { type DavClient, failIfTroubled, MULTI_STATUS } from './requests.ts'

const WELL_KNOWN_PATH = '/.well-known/caldav'

/** The calendars behind an address, which may be anything from the server's root to one of them. */
export async function discover(dav: DavClient, start: URL): Promise<URL[]> {
  const atStart = descriptionIn(await dav.describe(start), start)
  if (atStart.isCalendar) return [start]

  const homeSet = (await homeSetOf(dav, atStart)) ?? (await wellKnownHomeSet(dav, start))
  const calendars = homeSet ? await listCollections(dav, homeSet) : []
  if (calendars.length > 0) return calendars

  // Some servers describe nothing, and yet answer queries at the address that they hand out.
  const { status } = await dav.queryEvents(start)
  if (status === MULTI_STATUS) return [start]
  throw new CalendarSyncError(isMissing(status) ? 'not_found' : 'protocol')
}

function descriptionIn({ status, body }: SafeResponse, base: URL): Description {
  return status === MULTI_STATUS ? readDescription(body, base) : { isCalendar: false }
}

async function homeSetOf(dav: DavClient, { homeSet, principal }: Description) {
  if (homeSet || !principal) return homeSet
  const response = await dav.describe(principal)
  failIfTroubled(response)
  return descriptionIn(response, principal).homeSet
}

async function wellKnownHomeSet(dav: DavClient, start: URL) {
  const wellKnown = new URL(WELL_KNOWN_PATH, start)
  return homeSetOf(dav, descriptionIn(await dav.describe(wellKnown), wellKnown))
}

async function listCollections(dav: DavClient, homeSet: URL): Promise<URL[]> {
  const response = await dav.listChildren(homeSet)
  failIfTroubled(response)
  return response.status === MULTI_STATUS ? readCalendars(response.body, homeSet) : []
}
