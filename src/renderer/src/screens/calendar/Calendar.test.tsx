/*
 * Drives the whole calendar screen through its labels and texts, with the clock held at 16
 * September 2026, 10:30 local time, and the calendar bridge answering from mocks. The setup before
 * each test supplies one connection and one event, and a test replaces those answers before
 * opening the screen or between two reads. Expectations read the labels of the drawn blocks, the
 * popover's text, the status line and the grid's scroll position. Time moves only when a test
 * advances it, so intervals and delays can be checked to the millisecond.
 */
import type { Meeting } from '@kelo/shared-types'
import type { CalendarOccurrence } from '@kelo/validation'
import { act, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { aConnection, aMeeting, anOccurrence } from '../../../../../test/support/builders.ts'
import { pageObjects, push } from '../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { type AppSetup, renderWithApp, settle } from '../../../../../test/support/page/startApp.tsx'
import { Calendar } from './Calendar.tsx'
import { layoutWeek } from './week/layoutWeek.ts'
import { mergeLinkedMeetings } from './week/mergeLinkedMeetings.ts'

// With the spy option the real functions still run and their calls are recorded, so the screen
// lays out as usual while a test can count the work.
vi.mock('./week/layoutWeek.ts', { spy: true })
vi.mock('./week/mergeLinkedMeetings.ts', { spy: true })

const calendar = pageObjects.keloCalendar
/**
 * A date and time without an offset is read as local time, so the expected UTC strings follow
 * whatever time zone the tests run in.
 */
const iso = (local: string) => new Date(`2026-${local}`).toISOString()
const EVENT = anOccurrence('2026-09-16T09:00', '2026-09-16T10:00')
const RECORDING = aMeeting({ title: 'Звонок', startedAtUtc: iso('09-16T09:05'), durationMin: 45 })
/**
 * The same recording tied to an event by connection and event id. On the grid it then shows up as
 * a mark on that event's block instead of a block of its own.
 */
const LINKED = {
  ...RECORDING,
  calendarConnectionId: 'c1',
  calendarEventId: 'e1',
  hasAudio: true,
  segments: [],
}

const answer = (...occurrences: CalendarOccurrence[]) => ({ occurrences, syncing: false })
const blocks = () => [...document.querySelectorAll('.cal-block')].map((block) => block.ariaLabel)
const grid = () => screen.getByLabelText('Неделя')
/**
 * Gives undefined, not null, while no dialog is open.
 */
const popover = () => screen.queryByRole('dialog')?.textContent
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

/**
 * A label wins over visible text. If neither is found, getByText throws, so a press can't silently
 * miss.
 */
async function press(label: string | RegExp) {
  fireEvent.click(screen.queryByLabelText(label) ?? screen.getByText(label))
  await settle()
}

async function calendarChanged() {
  act(() => push('kelo:calendar:eventsUpdated', { windowStartUtc: '', windowEndUtc: '' }))
  await settle()
}

function open(meetings: Meeting[] = [], state?: AppSetup['state']) {
  const api = { listMeetings: async () => meetings }
  return renderWithApp(<Calendar onAddCalendar={() => {}} />, { api, state })
}

// The clock is faked before anything renders, so the screen's first idea of "now" is already the
// fixed one. Console errors are muted, because several tests make the bridge fail on purpose.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-09-16T10:30') })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(calendar, 'listConnections').mockResolvedValue([aConnection()])
  vi.spyOn(calendar, 'listEvents').mockResolvedValue(answer(EVENT))
})
afterEach(() => void vi.useRealTimers())

test('a week reads a day more on each side, drops a late answer, and is empty only once read', async () => {
  // Reads stay pending until answered by their index, which lets the test choose the order of
  // arrival.
  const reads = lateAnswers(vi.mocked(calendar.listEvents))
  await open()
  // The week runs from Monday 14 to Sunday 20 September. It ends at midnight on the 21st, so one
  // more day on each side gives the 13th and the 22nd.
  expect(calendar.listEvents).toHaveBeenCalledExactlyOnceWith({
    windowStartUtc: iso('09-13T00:00'),
    windowEndUtc: iso('09-22T00:00'),
  })
  expect([screen.getByRole('status').textContent, grid().scrollTop]).toEqual(['Загрузка…', 9 * 48])

  await press('Предыдущая неделя')
  // The second read, for the week now shown, is answered first. The answer for the week already
  // left arrives after it and must not replace its blocks. The event ends exactly at midnight and
  // still gives a single block, on the 9th alone.
  await reads.answer(1, answer(anOccurrence('2026-09-09T23:00', '2026-09-10T00:00')))
  await reads.answer(0, answer(EVENT))
  expect([blocks(), grid().scrollTop]).toEqual([['23:00 - 00:00, Планёрка, Работа'], 8 * 48])
  const day = screen.getByRole('group', { name: 'среда, 9 сентября' })
  expect(day.querySelector('button')?.ariaLabel).toContain('Планёрка')

  // The third read is still pending here, so the status has to say "loading"; an empty week may be
  // claimed only after the answer.
  await press('Предыдущая неделя')
  expect(screen.getByRole('status').textContent).toBe('Загрузка…')
  await reads.answer(2, answer())
  expect(screen.getByRole('status').textContent).toBe('На этой неделе событий нет')
})

test('the minute tick moves the time, and neither lays out, reads nor scrolls', async () => {
  await open([LINKED])
  const work = [layoutWeek, mergeLinkedMeetings, calendar.listEvents, calendar.listConnections]
  // Proves that opening did call each of these, without which the later "not called" checks would
  // prove nothing.
  for (const step of work) expect(step).toHaveBeenCalled()
  vi.clearAllMocks()
  // An odd position that no layout would pick, so any scrolling by the code would show.
  grid().scrollTop = 7

  // Four minutes stay below the five after which an open week is read again, so only the minute
  // tick runs.
  await wait(4 * 60_000)

  expect(grid().textContent).toContain('10:34')
  for (const step of work) expect(step).not.toHaveBeenCalled()
  expect(grid().scrollTop).toBe(7)
})

test('an event without a title has a name on the grid and where it is linked', async () => {
  const isAllDay = true
  // One timed and one all-day event, both untitled: the first becomes a block and the second a
  // bar, which is why only one block label is expected.
  vi.mocked(calendar.listEvents).mockResolvedValue(
    answer({ ...EVENT, title: '' }, { ...EVENT, eventId: 'e2', title: '', isAllDay }),
  )
  await open()
  expect(blocks()).toEqual(['09:00 - 10:00, Событие календаря, Работа'])
  expect(document.querySelector('.cal-bar')?.textContent).toBe('Событие календаря')

  await press(/^09:00/)
  await press('Привязать запись или документ')
  expect(screen.getByRole('heading', { name: 'Привязать к «Событие календаря»' })).toBeDefined()
})

test('an open week is read again every five minutes, and with the focus or the network', async () => {
  await open()
  // Each trigger below gets an answer of a different length, so the number of blocks tells whether
  // that trigger really caused a read.
  vi.mocked(calendar.listEvents).mockResolvedValue(answer(EVENT, { ...EVENT, eventId: 'new' }))
  await wait(5 * 60_000)
  expect(blocks()).toHaveLength(2)

  vi.mocked(calendar.listEvents).mockResolvedValue(answer())
  fireEvent.focus(window)
  await settle()
  expect(blocks()).toEqual([])

  // This answer serves the "online" read alone. The next focus falls back to the standing empty
  // answer and clears the grid again.
  vi.mocked(calendar.listEvents).mockResolvedValueOnce(answer(EVENT))
  fireEvent(window, new Event('online'))
  await settle()
  expect(blocks()).toHaveLength(1)
  fireEvent.focus(window)
  await settle()

  // Said again at every return to the window, it would be noise.
  fireEvent.focus(window)
  // Checked before the new read settles: a repeated read of an empty week keeps its message and
  // doesn't switch to "loading".
  expect(screen.getByRole('status').textContent).toBe('На этой неделе событий нет')
  await settle()
})

test('hours that all fitted into the window still begin with the first in a smaller one', async () => {
  await open()
  grid().scrollTop = 0
  await wait(60_000)
  // Own properties stand in for the measured sizes. From here on 1200 of content in 800 of height
  // leaves 400 to scroll, yet the next tick must leave the grid at its top.
  Object.defineProperties(grid(), { scrollHeight: { value: 1200 }, clientHeight: { value: 800 } })
  await wait(60_000)
  expect(grid().scrollTop).toBe(0)
})

test('"open in calendar" draws its week first, and points at the block for a moment', async () => {
  const old = { ...RECORDING, startedAtUtc: iso('09-03T09:30') }
  const calendarNav = { dateIso: old.startedAtUtc, highlightMeetingId: old.id }
  const { state, actions } = await open([old], { calendarNav })

  // Exactly one read is allowed: 3 September belongs to the week from Monday 31 August, less the
  // extra day. A read of the current week first would add a second call.
  expect(vi.mocked(calendar.listEvents).mock.calls).toMatchObject([
    [{ windowStartUtc: iso('08-30T00:00') }],
  ])
  // The request is cleared from the state once followed. The position 408 is 8.5 * 48, on the same
  // scale as the multiples of 48 in the first test.
  expect([state().calendarNav, grid().scrollTop]).toEqual([null, 408])
  // The two waits pin the end of the highlight to 1200 ms: still there at 1199, gone one later.
  await wait(1199)
  expect(document.querySelector('.highlighted')?.ariaLabel).toBe('Запись: Звонок, 09:30 - 10:15')
  await wait(1)
  expect(document.querySelector('.highlighted')).toBeNull()

  // The mock still answers with the event of 16 September, which lies outside this week, so
  // without recordings nothing is left to draw.
  act(() => actions.setShowMyRecordings(false))
  expect(blocks()).toEqual([])
})

test('a hidden calendar survives a failed read of the list, and is forgotten once deleted', async () => {
  await open([LINKED])
  const stored = () => localStorage.getItem('kelo.calendar.hidden')
  await press('Календари')
  await press('Работа example.com')
  // With its calendar hidden the event goes, but the linked recording stays as a block with its
  // own times: 09:05 plus 45 minutes is 09:50.
  expect([blocks(), stored()]).toEqual([['Запись: Звонок, 09:05 - 09:50'], '["c1"]'])

  // The next read of the list fails and the ones after it give an empty list. The failure must not
  // pass for "no calendars", or the stored choice would be lost.
  vi.mocked(calendar.listConnections).mockResolvedValue([]).mockRejectedValueOnce(new Error('boom'))
  await calendarChanged()
  expect(screen.getByRole('alert').textContent).toMatch(/^Не удалось загрузить данные календаря/)
  expect(stored()).toBe('["c1"]')

  await press('Повторить')
  expect([screen.queryByRole('alert'), stored()]).toEqual([null, '[]'])
})

test('the notice names two calendars, refreshes one at a time, and eases out', async () => {
  const ailing = ['Работа', 'Дом', 'Третий'].map((name) =>
    aConnection({ connectionId: name, name, status: 'error' }),
  )
  vi.mocked(calendar.listConnections).mockResolvedValue([aConnection(), ...ailing])
  const refreshes = lateAnswers(vi.spyOn(calendar, 'refresh'))
  await open()
  // The empty-week line has the same role, and queryByRole throws on two matches; the event on the
  // grid keeps that line away.
  const notice = () => screen.queryByRole('status')?.textContent
  expect(notice()).toMatch(/«Работа».*«Дом».*Календарьи ещё 1$/)

  await press('Обновить календарь «Дом»')
  // The button is pressed again while its refresh runs, and the bridge must still have been called
  // just once.
  await press('Обновление…')
  expect(calendar.refresh).toHaveBeenCalledExactlyOnceWith({ connectionId: 'Дом' })
  vi.mocked(calendar.listConnections).mockResolvedValue([])
  await refreshes.answer(0, { status: 'ok' })
  // The list is already empty, yet the notice keeps its last text for the 220 ms in which it
  // leaves.
  expect(notice()).toContain('«Дом»')
  await wait(220)
  expect(notice()).toBeUndefined()
})

test('a failed unlink keeps the link, and with recordings off the event shows none of it', async () => {
  vi.spyOn(calendar, 'unlinkMeeting').mockRejectedValue(new Error('boom'))
  const { actions } = await open([LINKED])

  await press('09:00 - 10:00, Планёрка, Работа, есть запись')
  await press('Отвязать от события')
  expect(popover()).toMatch(/ЗаписьЗвонокОткрыть.*Не удалось отвязать/)

  // The popover stays open on the event but loses the recording along with the failed unlink's
  // message.
  act(() => actions.setShowMyRecordings(false))
  expect(blocks()).toEqual(['09:00 - 10:00, Планёрка, Работа'])
  expect(popover()).toBe('Планёркасреда, 16 сентября · 09:00 - 10:00 · 60 минРабота · example.com')
})

test('a popover goes with its block and does not come back with it', async () => {
  // Without a start in UTC the block is placed by the separate date and time. 12:00 plus 45
  // minutes gives 12:45, marked as approximate.
  const legacy = { startedAtUtc: undefined, date: '2026-09-15', time: '12:00', project: 'Альфа' }
  const { actions } = await open([{ ...RECORDING, ...legacy, transcriptStatus: 'none' }])
  await press(/^Запись: Звонок/)
  expect(popover()).toMatch(
    /12:45 \(приблизительно\)Без расшифровки.*45 минПроектАльфаОткрыть запись$/,
  )

  act(() => actions.setShowMyRecordings(false))
  act(() => actions.setShowMyRecordings(true))
  expect(popover()).toBeUndefined()
})

test('a meeting whose event has vanished opens from what it remembers of it', async () => {
  // The block takes these planned times and the remembered title, not the recording's own start at
  // 09:05.
  const planned = { plannedStartUtc: iso('09-15T07:00'), plannedEndUtc: iso('09-15T08:00') }
  const { state } = await open([
    { ...LINKED, ...planned, calendarEventId: 'gone', calendarEventTitle: 'Старая планёрка' },
  ])
  await press(/^07:00 - 08:00, Старая планёрка/)
  await press('Открыть')
  expect(state()).toMatchObject({ route: 'meeting', selectedMeetingId: LINKED.id })
})

test('rooms are the place and not attendees, and people beyond eight are counted', async () => {
  const guest = { email: 'guest@example.com', responseStatus: 'accepted' } as const
  const rooms = ['Байкал', 'Ладога', 'Байкал'].map((name) => ({
    ...guest,
    name,
    kind: 'room' as const,
  }))
  // Rooms of the same name are merged, so three give two places. The eleven guests share one
  // address and still count singly: eight are listed and three are left over.
  const attendees = [...rooms, ...Array(11).fill(guest)]
  const conferenceUrl = 'javascript:alert(1)'
  vi.mocked(calendar.listEvents).mockResolvedValue(answer({ ...EVENT, attendees, conferenceUrl }))
  await open()

  await press(/Планёрка/)
  expect(popover()).toMatch(/example.comБайкал, ЛадогаУчастники \(11\)(guest@example.com){8}ещё 3/)
})

test('what the grid has no room for is counted', async () => {
  // Both groups count from 0, so the end time in the id keeps their ids apart.
  const copies = (event: CalendarOccurrence, length: number) =>
    Array.from({ length }, (_, index) => ({ ...event, eventId: `${event.endUtc} ${index}` }))
  const allDay = anOccurrence('2026-09-16', '2026-09-17')
  vi.mocked(calendar.listEvents).mockResolvedValue(
    answer(...copies(EVENT, 301), ...copies(allDay, 22)),
  )
  await open()

  // Of 301 timed events one is left over, so 300 are drawn; of 22 all-day events two are, so 20
  // are drawn.
  expect(document.querySelector('[aria-live]')?.textContent).toBe('Сентябрь 2026 14 - 20 +1 ещё ')
  expect(screen.getByLabelText('События на весь день').textContent).toMatch(/\+2$/)
})
