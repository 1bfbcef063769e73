import type { ListedMeeting } from '@kelo/shared-types'
import type { CalendarOccurrence } from '@kelo/validation'
import { formatDate } from '../../../../../shared/meetings/meetingDate.ts'
import { clockTime } from '../../../../../shared/time.ts'
import { meetingStartMs, parseLegacyStart } from '../../../lib/meetings/meetingStart.ts'
import type { Interval } from '../week/time.ts'

const localDayIso = (instantMs: number) => formatDate(new Date(instantMs))

/** When the item began. Unlike `meetingStartMs` it guesses nothing: an untimed note has no start. */
export function itemStartMs({ kind, startedAtUtc = '', date, time }: ListedMeeting): number | null {
  const exact = Date.parse(startedAtUtc)
  if (!Number.isNaN(exact)) return exact
  return kind === 'note' ? null : parseLegacyStart(date, time)
}

/** The local day, "YYYY-MM-DD", whose events the item can be linked to. */
export function itemDayIso(item: ListedMeeting): string | null {
  const startMs = meetingStartMs(item)
  return startMs === null ? null : localDayIso(startMs)
}

/** An untimed note takes the time of the event that it is linked to; all else keeps its own. */
export function shouldApplyEventTime({ kind, startedAtUtc }: ListedMeeting): boolean {
  return kind === 'note' && !startedAtUtc
}

/** The nearest first. Without an anchor, and at equal distances, the given order stays. */
export function sortByProximity(events: CalendarOccurrence[], anchorMs: number | null) {
  if (anchorMs === null) return events
  const distance = (event: CalendarOccurrence) => Math.abs(Date.parse(event.startUtc) - anchorMs)
  return events.toSorted((a, b) => distance(a) - distance(b))
}

/** For items of the anchor's day: the nearest first, and of two as near, the later. */
function sortMeetingsByCloseness(meetings: ListedMeeting[], anchorMs: number): ListedMeeting[] {
  const midnight = new Date(anchorMs).setHours(0, 0, 0, 0)
  const offset = (item: ListedMeeting) => (itemStartMs(item) ?? midnight) - anchorMs
  return meetings.toSorted(
    (a, b) => Math.abs(offset(a)) - Math.abs(offset(b)) || offset(b) - offset(a),
  )
}

/** The items of the anchor's local day, the nearest first. */
export function meetingsAround(meetings: ListedMeeting[], anchorMs: number): ListedMeeting[] {
  const ofDay = meetings.filter((item) => itemDayIso(item) === localDayIso(anchorMs))
  return sortMeetingsByCloseness(ofDay, anchorMs)
}

/** "10:00–10:45" in local time. */
export function formatTimeRange({ startUtc, endUtc }: Interval): string {
  return `${clockTime(new Date(startUtc))}–${clockTime(new Date(endUtc))}`
}
