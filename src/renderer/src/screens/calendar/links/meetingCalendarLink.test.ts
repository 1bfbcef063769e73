/*
 * Checks how an item gets its start and its day, and how events and items are ordered around an
 * anchor. The times are written as local ones and the zone is fixed, so the expected days hold on
 * any machine.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { aMeeting, anOccurrence } from '../../../../../../test/support/builders.ts'
import { itemDayIso, itemStartMs, meetingsAround, sortByProximity } from './meetingCalendarLink.ts'

const at = (time: string) => Date.parse(`2026-09-${time}`)
/**
 * `date` stays the 14th whatever the start, so a day taken from it instead of from `startedAtUtc`
 * would show.
 */
const startingAt = (time: string) =>
  aMeeting({ id: time, date: '2026-09-14', startedAtUtc: new Date(at(time)).toISOString() })

// In this zone 23:30 on the 16th is already 06:30 UTC on the 17th, which tells local days from UTC
// days.
beforeEach(() => void vi.stubEnv('TZ', 'America/Los_Angeles'))

test('an item has a start only where it knows one, and a day wherever it has a date', () => {
  const placeOf = (fields: object) => {
    const item = aMeeting({ date: '2026-09-15', time: '9:05–10:30', ...fields })
    return [itemStartMs(item), itemDayIso(item)]
  }
  expect(placeOf(startingAt('16T23:30'))).toEqual([at('16T23:30'), '2026-09-16'])
  expect(placeOf({})).toEqual([at('15T09:05'), '2026-09-15'])
  expect(placeOf({ kind: 'note' })).toEqual([null, '2026-09-15'])
  expect(placeOf({ kind: 'note', date: '' })).toEqual([null, null])
})

test('events come nearest first, and keep their order at equal distances', () => {
  // From 10:00 the distances are 6, 1, 1 and 0 hours; 09:00 precedes 11:00 only because it was
  // given first.
  const events = ['16:00', '09:00', '11:00', '10:00'].map((title) =>
    anOccurrence(`2026-09-15T${title}`, '2026-09-15T18:00', { title }),
  )
  const titles = sortByProximity(events, at('15T10:00')).map(({ title }) => title)
  expect(titles).toEqual(['10:00', '09:00', '11:00', '16:00'])
})

test('an event is offered the items of its day, nearest first and then the later one', () => {
  const untimed = aMeeting({ id: 'untimed', kind: 'note', date: '2026-09-15', time: '10:00' })
  // The last minute of the 14th and the first of the 16th fall outside the day. The untimed note
  // counts from midnight, 10 hours away, and so comes after 18:00, which is 8 away.
  const timed = ['15T18:00', '15T09:00', '16T00:00', '15T11:00', '14T23:59'].map(startingAt)
  const ids = meetingsAround([untimed, ...timed], at('15T10:00')).map(({ id }) => id)
  expect(ids).toEqual(['15T11:00', '15T09:00', '15T18:00', 'untimed'])
})
