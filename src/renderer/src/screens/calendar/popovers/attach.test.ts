/*
 * Pins down when a calendar event may take an attachment, and what the import form is given for
 * it.
 */
import { expect, test } from 'vitest'
import { aMeeting, anOccurrence } from '../../../../../../test/support/builders.ts'
import { attachPrefill, canAttach } from './attach.ts'

/**
 * Two minutes long, so that the prefill has to raise the duration to 5.
 */
const EVENT = anOccurrence('2026-09-16T09:00', '2026-09-16T09:02')

test('only a timed event that has begun and is free takes an attachment', () => {
  // Same event id throughout; only the calendar differs.
  const linkedIn = (calendarConnectionId: string) => [
    aMeeting({ calendarConnectionId, calendarEventId: EVENT.eventId }),
  ]
  const during = new Date('2026-09-16T09:01')

  expect(canAttach(EVENT, linkedIn('another'), during)).toBe(true)
  expect(canAttach(EVENT, linkedIn(EVENT.connectionId), during)).toBe(false)
  // The comparison is strict: at the very instant of the start the event has not begun.
  expect(canAttach(EVENT, [], new Date(EVENT.startUtc))).toBe(false)
  expect(canAttach({ ...EVENT, isAllDay: true }, [], during)).toBe(false)
})

test('the prefill is one that an import accepts', () => {
  const title = 'я'.repeat(500)
  expect(attachPrefill({ ...EVENT, title })).toEqual({
    title: 'я'.repeat(200),
    eventTitle: title,
    startedAtMs: Date.parse(EVENT.startUtc),
    durationMin: 5,
    linkEventRef: { connectionId: 'c1', eventId: 'e1' },
  })
})
