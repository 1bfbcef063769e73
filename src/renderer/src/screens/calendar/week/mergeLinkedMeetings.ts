import type { ListedMeeting } from '@kelo/shared-types'
import type { CalendarOccurrence } from '@kelo/validation'
import { hasTranscript, isDocument } from '../../../lib/meetings/meetingFacts.ts'
import { type EventRef, eventKey, linkOf } from './eventRef.ts'
import type { RecordingInterval } from './recordingIntervals.ts'

export type ContentGlyph = 'mic' | 'doc'

interface LinkDecoration {
  /** The meeting or note that is drawn as part of this event. */
  linkedMeetingId?: string
  glyphs?: ContentGlyph[]
  /** The event has left the cache, and is drawn from what its meeting remembers of it. */
  synthetic?: true
}

export type GridEvent = CalendarOccurrence & LinkDecoration

export interface WeekItems {
  events: GridEvent[]
  recordings: RecordingInterval[]
}

/** What the item holds now: audio, text, both or neither. */
export function contentGlyphs(meeting: ListedMeeting): ContentGlyph[] {
  const hasText = isDocument(meeting) || hasTranscript(meeting)
  return [...(meeting.hasAudio ? (['mic'] as const) : []), ...(hasText ? (['doc'] as const) : [])]
}

function decorationOf(meeting: ListedMeeting): LinkDecoration {
  return { linkedMeetingId: meeting.id, glyphs: contentGlyphs(meeting) }
}

function snapshotOf(meeting: ListedMeeting, link: EventRef): GridEvent | null {
  const { calendarEventTitle: title, plannedStartUtc = '', plannedEndUtc = '' } = meeting
  const start = Date.parse(plannedStartUtc)
  const end = Math.max(start, Date.parse(plannedEndUtc))
  if (!title || Number.isNaN(end)) return null
  return {
    ...link,
    title,
    startUtc: new Date(start).toISOString(),
    endUtc: new Date(end).toISOString(),
    isAllDay: false,
    attendeeCount: 0,
    status: 'confirmed',
    showAs: 'busy',
    attendees: [],
    ...decorationOf(meeting),
    synthetic: true,
  }
}

/**
 * Draws a linked meeting once, as its event. It keeps a block of its own when the event's calendar
 * is hidden, the event lasts all day, or an earlier meeting already stands in it.
 */
export function mergeLinkedMeetings(
  meetings: readonly ListedMeeting[],
  visible: readonly CalendarOccurrence[],
  recordings: readonly RecordingInterval[],
  hidden: ReadonlySet<string>,
): WeekItems {
  const visibleByKey = new Map(visible.map((event) => [eventKey(event), event]))
  const decorations = new Map<string, LinkDecoration>()
  const snapshots: GridEvent[] = []

  for (const meeting of meetings) {
    const link = linkOf(meeting)
    if (!link || hidden.has(link.connectionId)) continue
    const key = eventKey(link)
    const event = visibleByKey.get(key)
    if (event) {
      if (!event.isAllDay && !decorations.has(key)) decorations.set(key, decorationOf(meeting))
    } else {
      const snapshot = snapshotOf(meeting, link)
      if (snapshot) snapshots.push(snapshot)
    }
  }

  const decorated = visible.map((event) => {
    const decoration = decorations.get(eventKey(event))
    return decoration ? { ...event, ...decoration } : event
  })
  const events: GridEvent[] = [...decorated, ...snapshots]
  const merged = new Set(events.map((event) => event.linkedMeetingId))
  return { events, recordings: recordings.filter(({ id }) => !merged.has(id)) }
}
