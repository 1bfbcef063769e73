import type { Meeting, ShareMailClient } from '@kelo/shared-types'
import { formatLocale } from '../../i18n/i18n.ts'
import { isDocument, isTranscribed, summaryOf } from '../../lib/meetings/meetingFacts.ts'

type ShareButtonState = 'guest' | 'noText' | 'noEvent' | 'ready'

/** A document keeps its text in a segment too, but that is no transcript. */
export const meetingHasTranscript = (meeting: Meeting) =>
  !isDocument(meeting) && isTranscribed(meeting) && meeting.segments.length > 0

export const meetingHasSummary = (meeting: Meeting) => Boolean(summaryOf(meeting)?.trim())

export function shareButtonState(meeting: Meeting, isGuest: boolean): ShareButtonState {
  if (isGuest) return 'guest'
  if (!meetingHasTranscript(meeting) && !meetingHasSummary(meeting)) return 'noText'
  return meeting.calendarEventId ? 'ready' : 'noEvent'
}

/** "19 окт", "Oct 19" */
function formatMarkDate(iso: string, language: string): string {
  const date = new Date(iso)
  if (Number.isNaN(date.getTime())) return ''
  const text = date.toLocaleDateString(formatLocale(language), { day: 'numeric', month: 'short' })
  return text.replace(/\.$/, '')
}

/** When and for how many a letter was last prepared, as the texts take it. Null if never. */
export function lastShareOf({ lastSharedAt, lastSharedCount }: Meeting, language: string) {
  if (!lastSharedAt || !lastSharedCount) return null
  return { date: formatMarkDate(lastSharedAt, language), count: lastSharedCount }
}

export function defaultShareClient(
  lastClient: ShareMailClient | null,
  language: string,
): ShareMailClient {
  return lastClient ?? (language.startsWith('en') ? 'app' : 'yamail')
}
