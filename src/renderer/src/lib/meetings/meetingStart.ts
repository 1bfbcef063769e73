import type { Meeting } from '@kelo/shared-types'
import { formatDate } from '../../../../shared/meetings/meetingDate.ts'

/** The start of a meeting that has only its local "YYYY-MM-DD" and a text that holds "H:MM". */
export function parseLegacyStart(date: string, time: string): number | null {
  const [, hour, minute] = /(\d{1,2}):(\d{2})/.exec(time) ?? []
  if (!hour || !/^\d{4}-\d{2}-\d{2}$/.test(date)) return null
  const start = new Date(`${date}T${hour.padStart(2, '0')}:${minute}`)
  // A day or an hour that does not exist is either invalid or rolls over into another day.
  return formatDate(start) === date ? start.getTime() : null
}

/** The best-known start, in epoch milliseconds. */
export function meetingStartMs(meeting: Pick<Meeting, 'startedAtUtc' | 'date' | 'time'>) {
  const { startedAtUtc = '', date, time } = meeting
  const exact = Date.parse(startedAtUtc)
  if (!Number.isNaN(exact)) return exact
  return parseLegacyStart(date, time) ?? parseLegacyStart(date, '00:00')
}
