import { CALENDAR_URL_MAX } from '@kelo/validation'
import { extractTagContents, extractTags } from './xmlScanner.ts'

const MAX_HREFS = 1000
const MAX_COMPONENTS = 50

const first = (xml: string, name: string): string | undefined => extractTagContents(xml, name, 1)[0]

/** Undefined for an address outside the base's origin, where the credentials must never go. */
function resolveHref(base: URL, href: string): URL | undefined {
  const text = href.trim()
  const url = text !== '' && text.length <= CALENDAR_URL_MAX ? URL.parse(text, base.href) : null
  const isOurs = url?.protocol === 'https:' && url.origin === base.origin
  return isOurs && !url.username && !url.password ? url : undefined
}

/** Leaves out the properties that the server only echoes to say that it does not have them. */
function foundProperties(xml: string): string {
  const propstats = extractTagContents(xml, 'propstat', MAX_HREFS)
  if (propstats.length === 0) return xml
  return propstats.filter((propstat) => isFound(first(propstat, 'status'))).join('')
}

function isFound(statusLine: string | undefined): boolean {
  return statusLine === undefined || /\s2\d\d\b/.test(statusLine)
}

function isCalendar(properties: string): boolean {
  return first(first(properties, 'resourcetype') ?? '', 'calendar') !== undefined
}

/** A calendar that does not say what it holds may hold events. */
function holdsEvents(properties: string): boolean {
  if (first(properties, 'supported-calendar-component-set') === undefined) return true
  return extractTags(properties, 'comp', MAX_COMPONENTS).some(({ attrs }) =>
    attrs.includes('VEVENT'),
  )
}

function firstHref(block: string, base: URL): URL | undefined {
  return extractTagContents(block, 'href', MAX_HREFS)
    .map((href) => resolveHref(base, href))
    .find(Boolean)
}

export interface Description {
  isCalendar: boolean
  homeSet?: URL
  principal?: URL
}

/** What the answer to a discovery PROPFIND says about the address `base`. */
export function readDescription(xml: string, base: URL): Description {
  const properties = foundProperties(xml)
  const hrefOf = (name: string) => firstHref(first(properties, name) ?? '', base)
  return {
    isCalendar: isCalendar(properties),
    homeSet: hrefOf('calendar-home-set'),
    principal: hrefOf('current-user-principal'),
  }
}

/** The event calendars in the listing of a home set, each once, in the server's order. */
export function readCalendars(xml: string, homeSet: URL): URL[] {
  const calendars = new Map<string, URL>()
  for (const response of extractTagContents(xml, 'response', MAX_HREFS)) {
    const properties = foundProperties(response)
    if (!isCalendar(properties) || !holdsEvents(properties)) continue
    const url = resolveHref(homeSet, first(response, 'href') ?? '')
    if (url && url.href !== homeSet.href) calendars.set(url.href, url)
  }
  return [...calendars.values()]
}
