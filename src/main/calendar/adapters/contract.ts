import type { ExpandResult, TimeWindow } from '../ical/expand.ts'

export interface IcsSource {
  transport: 'ics'
  url: string
}

export interface CalDavSource {
  transport: 'caldav'
  serverUrl: string
  username: string
  password: string
}

/** How a calendar is reached. Every field is secret: a feed's link is its password. */
export type CalendarSource = IcsSource | CalDavSource
export type Transport = CalendarSource['transport']

/** Reads one kind of source. It stores and logs nothing, and rejects with a `CalendarSyncError` only. */
export interface CalendarAdapter<Source = CalendarSource> {
  /** The same `eventId` may come twice; the later one holds. */
  listOccurrences(source: Source, window: TimeWindow): Promise<ExpandResult>
  /** Resolves when there is a calendar at the address and it may be read. */
  probe(source: Source): Promise<void>
}
