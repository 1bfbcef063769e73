import type { Meeting } from '@kelo/shared-types'
import type { Locale } from '../../../shared/locale.ts'
import { translate } from '../../texts/translator.ts'

export interface PlannedWindow {
  start: Date
  end: Date
}

function instant(text = ''): Date | undefined {
  const date = new Date(text)
  return Number.isNaN(date.getTime()) ? undefined : date
}

/** The moment that a letter is about. */
export function shareStartedAt(
  meeting: Pick<Meeting, 'startedAtUtc' | 'date' | 'plannedStartUtc'>,
  now: Date,
): Date {
  // A bare date would be read as UTC, which west of Greenwich is the evening before.
  const localMidnight = instant(`${meeting.date}T00:00`)
  return instant(meeting.startedAtUtc) ?? localMidnight ?? instant(meeting.plannedStartUtc) ?? now
}

export function plannedWindow(
  meeting: Pick<Meeting, 'plannedStartUtc' | 'plannedEndUtc'>,
): PlannedWindow | undefined {
  const start = instant(meeting.plannedStartUtc)
  const end = instant(meeting.plannedEndUtc)
  return start && end && start < end ? { start, end } : undefined
}

/** "20 октября", "October 20" */
export function formatShareDate(at: Date, locale: Locale): string {
  return at.toLocaleDateString(locale, { day: 'numeric', month: 'long' })
}

/** "20 октября 2026", "October 20, 2026" */
function formatShareDateLong(at: Date, locale: Locale): string {
  return at.toLocaleDateString(locale, { dateStyle: 'long' }).replace(/\sг\./, '')
}

/** "15:00", "3:00 PM" */
function formatShareTime(at: Date, locale: Locale): string {
  return at.toLocaleTimeString(locale, { timeStyle: 'short' })
}

/** Attendees know the meeting by its invitation, so the planned time wins over the recorded one. */
export function formatShareWhen(
  startedAt: Date,
  planned: PlannedWindow | undefined,
  locale: Locale,
): string {
  if (!planned) return formatShareDateLong(startedAt, locale)
  return translate(locale, 'shareWhenRange', {
    date: formatShareDateLong(planned.start, locale),
    start: formatShareTime(planned.start, locale),
    end: formatShareTime(planned.end, locale),
  })
}
