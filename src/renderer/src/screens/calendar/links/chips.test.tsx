/*
 * Drives the event chip and the note schedule chip through a rendered app, by their Russian labels
 * and roles as a user would. The calendar calls are replaced by spies, so a test sets the answer
 * and then reads what was sent. Covered are the guest's way to sign-in, the reasons why a note
 * cannot be shown, the choice of an event, and the outcome of refused requests.
 */
import type { Meeting } from '@kelo/shared-types'
import { fireEvent, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { aMeeting, anAccount, anOccurrence } from '../../../../../../test/support/builders.ts'
import { press } from '../../../../../../test/support/page/controls.ts'
import { pageObjects } from '../../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../../test/support/page/lateAnswers.ts'
import { renderWithApp } from '../../../../../../test/support/page/startApp.tsx'
import { gateOf } from '../../../state/window/gate.ts'
import { MeetingEventChip } from './MeetingEventChip.tsx'
import { NoteScheduleEditor } from './NoteScheduleEditor.tsx'

const calendar = pageObjects.keloCalendar
const UNTIMED = aMeeting({ id: 'n1', kind: 'note', date: '2020-09-15', time: '' })
/**
 * A date-time without an offset is parsed as local time, so the note starts at 15:00 in whatever
 * zone the tests run.
 */
const TIMED = { ...UNTIMED, startedAtUtc: new Date('2020-09-15T15:00').toISOString() }

/**
 * Renders the chip for a signed-in user. The other meetings matter because an event that one of
 * them holds cannot be picked.
 */
function renderChip(meeting: Meeting, ...others: Meeting[]) {
  return renderWithApp(<MeetingEventChip meeting={meeting} />, {
    api: { getAuth: async () => anAccount(), listMeetings: async () => [meeting, ...others] },
  })
}

// Without `void` the hook would return the mock, and Vitest calls a function returned from
// `beforeEach` as a cleanup.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))

test('a guest who wants to link is asked to sign in', async () => {
  const { state } = await renderWithApp(<MeetingEventChip meeting={UNTIMED} />)
  await press('Без события')
  await press('Привязать к событию', 'menuitem')
  expect(gateOf(state())).toBe('signIn')
  expect(screen.queryByRole('dialog')).toBeNull()
})

// An event id and a title are not enough for a link, so the chip must not show the stored title.
test('an event without its calendar counts as no link', async () => {
  await renderChip({ ...TIMED, calendarEventId: 'e1', calendarEventTitle: 'Ретро' })
  expect(screen.getByRole('button').textContent).toMatch(/^Без события/)
})

test.each([
  ['without a time', UNTIMED, /^У документа нет времени/],
  ['of long ago', TIMED, /^Календарь показывает последние 30 дней/],
])('a note %s says why the calendar cannot show it', async (_, meeting, description) => {
  const { state } = await renderChip(meeting)
  await press('Без события')
  // The item stays in the menu and gives its reason as the accessible description. A click on it
  // must leave the calendar navigation untouched.
  fireEvent.click(screen.getByRole('menuitem', { name: 'Открыть в календаре', description }))
  expect(state().calendarNav).toBeNull()
})

test.each([
  ['takes its time', UNTIMED, { applyEventTime: true }],
  ['keeps its own time', TIMED, {}],
])('a note is offered only a free event, and %s', async (_, item, time) => {
  const event = (connectionId: string, eventId: string) =>
    anOccurrence('2020-09-15T10:00', '2020-09-15T10:45', { connectionId, eventId })
  // Two connections share the event id `e2`, so an event is known only by the pair: c1/e2 belongs
  // to the other note, while c2/e2 is free.
  const occurrences = [event('c1', 'e1'), event('c1', 'e2'), event('c2', 'e2')]
  vi.spyOn(calendar, 'listEventsForDay').mockResolvedValue({ occurrences })
  const links = lateAnswers(vi.spyOn(calendar, 'linkMeeting'))
  await renderChip(
    { ...item, calendarConnectionId: 'c1', calendarEventId: 'e1' },
    aMeeting({ title: 'Заметка A', calendarConnectionId: 'c1', calendarEventId: 'e2' }),
  )

  await press('Событие календаря')
  await press('Сменить событие', 'menuitem')
  const options = screen.getAllByRole<HTMLButtonElement>('option')
  // The note's current event stays enabled, the one held by the other note is disabled and names
  // it, and the third is free.
  expect(options.map(({ textContent, disabled }) => [textContent, disabled])).toEqual([
    ['10:00–10:45Планёркатекущее', false],
    ['10:00–10:45ПланёркаУже привязано: «Заметка A»', true],
    ['10:00–10:45Планёрка', false],
  ])
  // Nothing but the current event is selected yet, so there is no change to confirm.
  expect(screen.getByText<HTMLButtonElement>('Привязать').disabled).toBe(true)

  // The pattern ends with the event's title, so it fits only the free row; the other two have more
  // text after it.
  await press(/Планёрка$/, 'option')
  await press('Привязать')
  expect(calendar.linkMeeting).toHaveBeenCalledWith({
    meetingId: 'n1',
    connectionId: 'c2',
    eventId: 'e2',
    ...time,
  })
  // Escape comes while the answer is still pending. The dialog must ignore it, or there would be
  // no place left to show the refusal.
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  await links.refuse(0, 'meeting_not_found')
  expect(screen.getByRole('alert').textContent).toBe(
    'Не удалось изменить привязку. Попробуйте ещё раз',
  )
  // Once the request has been refused the dialog can be dismissed again, and the alert goes with
  // it.
  await press('Отмена')
  expect(screen.queryByRole('alert')).toBeNull()
})

test('an empty day without calendars points to the settings', async () => {
  await renderChip(UNTIMED)
  await press('Без события')
  await press('Привязать к событию', 'menuitem')
  expect(screen.getByRole('dialog').textContent).toMatch(
    /15 сентябряВ этот день.*Подключите календарь/,
  )
})

test.each([
  [3, 5],
  [2880, 1440],
])('a note of %i minutes is saved and removed with %i', async (own, durationMin) => {
  // The rejection keeps the dialog open after saving, so the same dialog can then be used for the
  // removal.
  const update = vi.spyOn(calendar, 'updateNoteSchedule').mockRejectedValue(new Error('boom'))
  await renderWithApp(<NoteScheduleEditor note={{ ...TIMED, durationMin: own }} />)

  await press(/^15:00–/)
  await press('Сохранить')
  expect(screen.getByRole('alert').textContent).toMatch(/^Не удалось сохранить время/)
  await press('Убрать из календаря')
  // Each call has one argument, so `flat` turns the list of argument lists into a list of
  // requests.
  expect(update.mock.calls.flat()).toEqual([
    { meetingId: 'n1', startedAtMs: Date.parse(TIMED.startedAtUtc), durationMin },
    { meetingId: 'n1', startedAtMs: null, durationMin },
  ])
})
