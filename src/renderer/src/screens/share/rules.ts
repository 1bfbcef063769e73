/*
 * Holds the sharing decisions that need no component: what the share button offers, how the last
 * share is told and which mail client is proposed first. They are plain functions of a meeting, a
 * language or a remembered choice.
 */
import type { ListedMeeting, ShareMailClient } from '@kelo/shared-types'
import { formatLocale } from '../../i18n/i18n.ts'
import { hasTranscript, summaryOf } from '../../lib/meetings/meetingFacts.ts'

type ShareButtonState = 'guest' | 'noText' | 'noEvent' | 'ready'

export const meetingHasSummary = (meeting: ListedMeeting) => Boolean(summaryOf(meeting)?.trim())

export function shareButtonState(meeting: ListedMeeting, isGuest: boolean): ShareButtonState {
  if (isGuest) return 'guest'
  // Missing text is reported before a missing event, since picking an event would not help a
  // meeting with nothing to send.
  if (!hasTranscript(meeting) && !meetingHasSummary(meeting)) return 'noText'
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
export function lastShareOf({ lastSharedAt, lastSharedCount }: ListedMeeting, language: string) {
  // A count of 0 is treated like a missing one.
  if (!lastSharedAt || !lastSharedCount) return null
  return { date: formatMarkDate(lastSharedAt, language), count: lastSharedCount }
}

export function defaultShareClient(
  lastClient: ShareMailClient | null,
  language: string,
): ShareMailClient {
  // A remembered client wins over the language. Without one, `en-GB` gives `app` and `ru` gives
  // `yamail`.
  return lastClient ?? (language.startsWith('en') ? 'app' : 'yamail')
}
