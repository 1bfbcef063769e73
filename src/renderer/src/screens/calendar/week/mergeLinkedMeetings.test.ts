/*
 * Checks where a recorded meeting is drawn: inside its calendar event, inside a snapshot of an
 * event that is gone, or as a block of its own. A second table checks which content glyphs a
 * meeting gets.
 */
import type { Meeting } from '@kelo/shared-types'
import { expect, test } from 'vitest'
import { aMeeting, anOccurrence, aSegment } from '../../../../../../test/support/builders.ts'
import { contentGlyphs, mergeLinkedMeetings } from './mergeLinkedMeetings.ts'
import { recordingToInterval } from './recordingIntervals.ts'

/**
 * The second event has bare dates, which makes it the all-day one.
 */
const EVENTS = [
  anOccurrence('2026-09-15T10:00', '2026-09-15T11:00'),
  anOccurrence('2026-09-15', '2026-09-16', { eventId: 'holiday', title: 'Праздник' }),
]
/**
 * The remembered title differs from the live event's, so the expected text shows which of the two
 * was drawn.
 */
const LINKED = aMeeting({
  startedAtUtc: '2026-09-15T07:05:00.000Z',
  calendarConnectionId: 'c1',
  calendarEventId: 'e1',
  calendarEventTitle: 'Старая планёрка',
  plannedStartUtc: '2026-09-15T07:00:00.000Z',
  plannedEndUtc: '2026-09-15T08:00:00.000Z',
})

// Each row gives one set of overrides per meeting, then what is drawn: "m0 in ..." for a meeting
// inside an event, a bare id for a separate block.
test.each<[string, Partial<Meeting>[], string[]]>([
  ['without a link keeps its block', [{ calendarEventId: undefined }], ['m0']],
  ['stands in its event', [{}], ['m0 in Планёрка']],
  ['keeps its block when an earlier one has the event', [{}, {}], ['m0 in Планёрка', 'm1']],
  ['of a hidden calendar shows nothing of its event', [{ calendarConnectionId: 'hidden' }], ['m0']],
  ['of an all-day event keeps its block', [{ calendarEventId: 'holiday' }], ['m0']],
  [
    'whose event is gone stands in a snapshot',
    [{ calendarConnectionId: 'c2' }],
    ['m0 in Старая планёрка'],
  ],
  [
    'with no title to remember keeps its block',
    [{ calendarEventId: 'gone', calendarEventTitle: undefined }],
    ['m0'],
  ],
  [
    'with no time to remember keeps its block',
    [{ calendarEventId: 'gone', plannedEndUtc: undefined }],
    ['m0'],
  ],
])('a meeting %s', (_, overrides, drawn) => {
  // The overrides are spread last, so an explicit `undefined` removes a field of the link.
  const meetings = overrides.map((fields, index) => ({ ...LINKED, id: `m${index}`, ...fields }))
  // A meeting that yields no interval is dropped by the empty array.
  const intervals = meetings.flatMap((meeting) => recordingToInterval(meeting) ?? [])

  const { events, recordings } = mergeLinkedMeetings(
    meetings,
    EVENTS,
    intervals,
    new Set(['hidden']),
  )

  const inEvents = events.flatMap(({ linkedMeetingId: id, title }) =>
    id ? `${id} in ${title}` : [],
  )
  expect([...inEvents, ...recordings.map(({ id }) => id)]).toEqual(drawn)
  // Whatever happens to the meetings, the calendar's own events stay, in their order; only
  // snapshots are marked `synthetic`.
  expect(events.filter((event) => !event.synthetic)).toMatchObject(EVENTS)
})

test.each<[Partial<Meeting>, string[]]>([
  [{ hasAudio: true }, ['mic', 'doc']],
  [{ hasAudio: true, transcriptStatus: 'running' }, ['mic']],
  [{ transcriptStatus: 'done' }, ['doc']],
  [{ kind: 'note', segments: [] }, ['doc']],
  [{ segments: [] }, []],
])('the glyphs of %o are %j', (fields, glyphs) => {
  // Segments alone do not earn the `doc` glyph: a running transcript withholds it, while a note
  // gets it without any segments.
  expect(contentGlyphs(aMeeting({ segments: [aSegment()], ...fields }))).toEqual(glyphs)
})
