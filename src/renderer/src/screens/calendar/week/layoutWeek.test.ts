/*
 * Checks how timed events and recordings are cut into day pieces, put into lanes and capped. The
 * tables compare compact strings instead of whole segments. Times are written without a zone, so
 * the `TZ` in force when they are parsed decides which instants they mean.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { anOccurrence } from '../../../../../../test/support/builders.ts'
import { layoutWeek } from './layoutWeek.ts'
import { weekRange } from './weekRange.ts'

/**
 * Noon keeps the date well away from midnight.
 */
const daysFrom = (monday: string) => weekRange(new Date(`2026-${monday}T12:00`)).days

/** Events of Wednesday 16 September, each written "09:00-10:00" and named by its position. */
function onWednesday(...times: string[]) {
  return times.map((time, index) => {
    const at = (clock: string) => `2026-09-16T${clock}`
    return anOccurrence(at(time.slice(0, 5)), at(time.slice(6)), { eventId: `e${index}` })
  })
}

const asRecordings = (events: ReturnType<typeof onWednesday>) =>
  events.map((event) => ({ ...event, id: `a-${event.eventId}`, approximate: false }))

// Runs before each test, so a zone set by one table row does not carry over into the next.
beforeEach(() => void vi.stubEnv('TZ', 'Asia/Omsk'))

// A piece is written as its day, its minutes, and an arrow on each side where it goes on.
test.each([
  ['Asia/Omsk', '09-14', '09-16T10:00', '09-16T11:30', ['2: 600-690']],
  ['Asia/Omsk', '09-14', '09-16T22:00', '09-17T02:00', ['2: 1320-1440>', '3: <0-120']],
  ['Asia/Omsk', '09-14', '09-16T22:00', '09-17T00:00', ['2: 1320-1440']],
  ['Asia/Omsk', '09-14', '09-16T09:00', '09-16T08:00', ['2: 540-541']],
  ['Asia/Omsk', '09-14', '09-13T22:00', '09-14T00:00', []],
  ['Asia/Omsk', '09-14', '09-21T00:00', '09-21T10:00', []],
  ['America/New_York', '10-26', '11-01T03:00', '11-01T04:00', ['6: 180-240']],
  ['America/New_York', '10-26', '11-01T22:00', '11-02T01:00', ['6: 1320-1440>']],
  ['Europe/Berlin', '03-23', '03-29T12:00', '03-29T13:00', ['6: 720-780']],
  ['Europe/Berlin', '03-23', '03-28T23:00', '03-29T05:00', ['5: 1380-1440>', '6: <0-300']],
])('in %s, the week of %s draws %s to %s as %j', (zone, monday, start, end, pieces) => {
  // Has to come before any date is built. In the New York and Berlin rows the clocks change on the
  // Sunday: noon in Berlin is only 660 minutes after midnight, yet the piece must start at 720, as
  // the wall clock says.
  vi.stubEnv('TZ', zone)
  const { segments } = layoutWeek([anOccurrence(`2026-${start}`, `2026-${end}`)], daysFrom(monday))
  const written = segments.map(
    ({ dayIndex, startMin, endMin, continuesBefore, continuesAfter }) =>
      `${dayIndex}: ${continuesBefore ? '<' : ''}${startMin}-${endMin}${continuesAfter ? '>' : ''}`,
  )
  // An end at midnight gives 1440 without an arrow and no piece on the next day. An end before the
  // start is raised to one minute, hence 540-541.
  expect(written).toEqual(pieces)
})

// A lane is written as its index, the cluster's count and the overflow offset.
test.each([
  [['09:00-10:00', '10:00-11:00'], '0/1+0 0/1+0'],
  [['09:00-09:05', '09:10-10:00'], '0/2+0 1/2+0'],
  [['09:00-12:00', '09:00-10:00', '09:30-11:00', '10:00-11:00'], '0/3+0 1/3+0 2/3+0 1/3+0'],
  [Array<string>(6).fill('09:00-10:00'), '0/4+0 1/4+0 2/4+0 3/4+0 3/4+8 3/4+16'],
])('%j take the lanes %s, in whatever order they come', (times, lanes) => {
  // 09:00-09:05 holds its lane until 09:20, so 09:10 needs a second one. Of six equal events, the
  // last wants lane 5, is put in lane 3, and is shifted by (5 - 3) * 8 = 16 pixels.
  const events = onWednesday(...times)
  const { segments } = layoutWeek(events.toReversed(), daysFrom('09-14'))

  // Handed over reversed, the events still come out by start, then longest first, then id.
  expect(segments.map((seg) => seg.kind === 'event' && seg.event)).toEqual(events)
  const written = segments.map((seg) => `${seg.lane}/${seg.laneCount}+${seg.overflowOffsetPx}`)
  expect(written.join(' ')).toBe(lanes)
})

test('at one start an event takes the lane before a recording, even a longer one', () => {
  const recordings = asRecordings(onWednesday('10:00-12:00'))
  const { segments } = layoutWeek(onWednesday('10:00-11:00'), daysFrom('09-14'), recordings)
  // Within a day, kind is compared before length.
  expect(segments.map(({ kind, lane }) => `${kind} ${lane}`)).toEqual(['event 0', 'recording 1'])
})

test('each kind has its own cap, which leaves out the latest and counts only the week', () => {
  // The late ones come first in the input, so keeping the first 300 without sorting would keep the
  // wrong ones.
  const crowd = (late: number, early: number) =>
    onWednesday(...Array(late).fill('18:00-19:00'), ...Array(early).fill('09:00-10:00'))
  const outside = anOccurrence('2026-09-01T09:00', '2026-09-01T10:00')
  // Neither the event of 1 September nor the one with an unreadable start may add to the hidden
  // count.
  const events = [outside, { ...outside, startUtc: 'soon' }, ...crowd(10, 300)]

  const layout = layoutWeek(events, daysFrom('09-14'), asRecordings(crowd(20, 100)))

  expect(layout).toMatchObject({ hiddenEvents: 10, hiddenRecordings: 20 })
  // 300 events and 100 recordings remain, all of them at 09:00, which is minute 540.
  expect(layout.segments.map(({ startMin }) => startMin)).toEqual(Array(400).fill(540))
})
