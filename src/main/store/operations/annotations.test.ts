/*
 * Runs calendar links, schedules and notes against a test database and shows which write gives way
 * to which. The link's manual flag decides whether a later event may replace it, while the
 * meeting's kind decides whether an event's time or a list of notes may be stored. Within a test
 * the calls build on one another, so their order matters.
 */
import { expect, test } from 'vitest'
import { openTestDb } from '../../../../test/support/archive/testStores.ts'
import { aMeeting } from '../../../../test/support/builders.ts'

const event = {
  eventId: 'e1',
  connectionId: 'c1',
  startUtc: '2026-03-10T09:55:00.000Z',
  endUtc: '2026-03-10T10:40:00.000Z',
  title: 'Синк',
}

test('a link made by hand holds against automatic ones until it is removed', () => {
  const db = openTestDb()
  const unlinked = db.add(aMeeting())
  const link = (eventId: string, manual: boolean) =>
    db.linkMeetingToCalendarEvent('m1', { ...event, eventId, manual })

  expect(link('e1', false)).toStrictEqual({
    ...unlinked,
    calendarEventId: 'e1',
    calendarConnectionId: 'c1',
    plannedStartUtc: event.startUtc,
    plannedEndUtc: event.endUtc,
    calendarEventTitle: 'Синк',
  })
  expect(link('e2', true)).toMatchObject({ calendarEventId: 'e2', calendarLinkManual: true })
  // The refused match raises no error: the UPDATE touches no row, and the meeting comes back with
  // e2 still on it.
  expect(link('e3', false).calendarEventId).toBe('e2')
  expect(link('e4', true).calendarEventId).toBe('e4')
  expect(db.unlinkMeetingFromCalendarEvent('m1')).toStrictEqual(unlinked)
  expect(link('e5', false).calendarEventId).toBe('e5')
})

test('only a document takes a schedule, and only a recording takes notes', () => {
  const db = openTestDb()
  db.add(aMeeting())
  db.add(aMeeting({ id: 'doc', kind: 'note' }))
  const link = { ...event, manual: true, applyEventTime: true }
  const notes = [{ id: 'n1', text: 'Срок' }]

  expect(db.linkMeetingToCalendarEvent('m1', link).durationMin).toBe(30)
  const timed = { startedAtUtc: event.startUtc, durationMin: 45 }
  expect(db.linkMeetingToCalendarEvent('doc', link)).toMatchObject(timed)
  // An unreadable end counts as 1 minute, but the manual link refuses this match, so the schedule
  // stays at 45 minutes (09:55 to 10:40). Once that link is removed, the same call takes hold and
  // gives 1.
  const automatic = { ...link, endUtc: 'never', manual: false }
  expect(db.linkMeetingToCalendarEvent('doc', automatic)).toMatchObject(timed)
  expect(db.unlinkMeetingFromCalendarEvent('doc')).toMatchObject(timed)
  expect(db.linkMeetingToCalendarEvent('doc', automatic).durationMin).toBe(1)

  expect(db.updateNoteSchedule('doc', null, 0)).not.toHaveProperty('startedAtUtc')
  expect(() => db.updateNoteSchedule('m1', null, 0)).toThrow('Meeting m1 is not a note')
  expect(db.saveNotes('m1', notes).notes).toEqual(notes)
  expect(() => db.saveNotes('doc', notes)).toThrow(
    'saveNotes: meeting doc is a document and cannot carry notes',
  )
})
