import type { CalendarConnectionSummary } from '@kelo/validation'
import { eventKey } from '../week/eventRef.ts'
import type { ItemSource, WeekSegment } from '../week/layoutWeek.ts'
import type { GridEvent } from '../week/mergeLinkedMeetings.ts'

/** What a block or a bar stands for. */
export type GridItem = ItemSource<GridEvent>
export type GridSegment = WeekSegment<GridEvent>
export type OnSelect = (item: GridItem, element: HTMLElement) => void
export type ConnectionById = ReadonlyMap<string, CalendarConnectionSummary>

export function meetingIdOf(item: GridItem): string | undefined {
  return item.kind === 'recording' ? item.recording.id : item.event.linkedMeetingId
}

/** It stays the same when an event is linked or unlinked, so its block and its popover stay. */
export function itemKey(item: GridItem): string {
  if (item.kind === 'recording') return `recording ${item.recording.id}`
  const { event } = item
  return event.synthetic
    ? `snapshot ${event.linkedMeetingId}`
    : `event ${eventKey(event)} ${event.startUtc}`
}
