import type { Http } from '../net/safeHttp.ts'
import { createCaldavAdapter } from './caldav/caldav.ts'
import type { CalendarAdapter } from './contract.ts'
import { createIcsAdapter } from './ics.ts'

/** One adapter for every source, so that nothing above this folder branches on the transport. */
export function createAdapters(http: Http): CalendarAdapter {
  const ics = createIcsAdapter(http)
  const caldav = createCaldavAdapter(http)
  return {
    listOccurrences: (source, window) =>
      source.transport === 'ics'
        ? ics.listOccurrences(source, window)
        : caldav.listOccurrences(source, window),
    probe: (source) => (source.transport === 'ics' ? ics.probe(source) : caldav.probe(source)),
  }
}
