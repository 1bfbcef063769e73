/*
 * Runs the calendar list and the connect dialog inside the app against a fake calendar bridge,
 * driving them through the page as a user would. Answers to `connect` and `rename` are held back
 * and settled by their call index, which lets the tests act while a request is still open. The
 * other bridge calls are given fixed results.
 */
import { act, fireEvent, screen, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { aConnection, aMeeting } from '../../../../../../test/support/builders.ts'
import { button } from '../../../../../../test/support/page/controls.ts'
import { pageObjects } from '../../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../../test/support/page/lateAnswers.ts'
import { renderWithApp, settle } from '../../../../../../test/support/page/startApp.tsx'
import { AddCalendarDialog } from './AddCalendarDialog.tsx'
import { CalendarConnectionsList } from './CalendarConnectionsList.tsx'

const calendar = pageObjects.keloCalendar
const alerts = () => screen.queryAllByRole('alert').map((alert) => alert.textContent)

test('the dialog holds during the check, never quotes a failure, and lists its calendar at once', async () => {
  const list = vi.spyOn(calendar, 'listConnections')
  const connects = lateAnswers(vi.spyOn(calendar, 'connect'))
  const onClose = vi.fn()
  const { kelo, events } = await renderWithApp(
    <>
      <CalendarConnectionsList />
      <AddCalendarDialog onClose={onClose} />
    </>,
  )
  const submit = () => fireEvent.click(button('Проверить и подключить'))
  const link = screen.getByLabelText('Ссылка на календарь')
  fireEvent.change(link, { target: { value: 'https://example.com/secret' } })

  // Escape and a second click arrive while the first request is open. Neither may have an effect:
  // `connect` is called once here, and `onClose` is checked to be untouched further down.
  submit()
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  fireEvent.click(button(/^Проверка/))
  expect(calendar.connect).toHaveBeenCalledOnce()
  fireEvent.click(button('Как получить ссылку или пароль приложения'))
  expect(kelo.openExternal).toHaveBeenCalledWith('/blog/calendar-setup?lang=ru')
  // The rejection quotes the typed link on purpose. The pattern allows no slash up to the end of
  // the message, so an address in it would fail the test.
  await connects.refuse(0, 'https://example.com/secret')
  expect(alerts()).toEqual([expect.stringMatching(/^Не удалось подключить календарь[^/]*$/)])
  expect(document.activeElement).toBe(link)

  submit()
  // The link is not typed again for the third attempt: `invalid_credentials` empties the password
  // of a `caldav` form, but leaves a link in place.
  await connects.answer(1, { status: 'error', reason: 'invalid_credentials' })
  expect(alerts()).toEqual([expect.stringMatching(/^Сервис не открыл эту ссылку/)])
  expect(onClose).not.toHaveBeenCalled()

  // The list has already been read by now, so the row expected below can appear only if it is read
  // again after the connect.
  list.mockResolvedValue([aConnection()])
  submit()
  await connects.answer(2, { status: 'connected', connectionId: 'c1', name: 'Работа' })
  expect(onClose).toHaveBeenCalledOnce()
  expect(screen.getByRole('listitem').textContent).toBe('Работаexample.com')
  // One event for each of the three attempts, in order. The rejected one leaves no answer to
  // examine and is counted as `other`.
  expect(
    events()
      .flat()
      .filter((name) => String(name).startsWith('calendar')),
  ).toEqual([
    'calendar_connect_failed_other',
    'calendar_connect_failed_auth',
    'calendar_connected_ics',
  ])
})

test('a row says what is wrong with its calendar', async () => {
  // The first two rows have the same kind of trouble line but differ in status and transport,
  // which together choose the text. The sync time of the third has no zone and is therefore read
  // as local time, so 10:05 is expected wherever the test runs.
  vi.spyOn(calendar, 'listConnections').mockResolvedValue([
    aConnection({ connectionId: 'a', status: 'needs-reauth' }),
    aConnection({ connectionId: 'b', status: 'error', transport: 'caldav' }),
    aConnection({ connectionId: 'c', syncNote: 'truncated', lastSyncedAt: '2026-09-16T10:05' }),
  ])
  await renderWithApp(<CalendarConnectionsList />)

  expect(screen.getAllByRole('listitem').map((row) => row.textContent)).toEqual([
    expect.stringContaining('Ссылка перестала работать'),
    expect.stringContaining('ОшибкаНе удалось обновить календарь'),
    expect.stringContaining('example.comОбновлено 16 сент., 10:05Показана только часть событий'),
  ])
})

test('a refused rename can be tried again, and a refused deletion keeps the row', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(calendar, 'listConnections').mockResolvedValue([aConnection()])
  const renames = lateAnswers(vi.spyOn(calendar, 'rename'))
  vi.spyOn(calendar, 'disconnect').mockRejectedValue(new Error('storage_unavailable'))
  await renderWithApp(<CalendarConnectionsList />)

  fireEvent.click(button('Переименовать календарь «Работа»'))
  const field = screen.getByRole('textbox')
  fireEvent.change(field, { target: { value: ' Офис ' } })
  // Leaving the field commits the changed name, just as Enter does further down.
  act(() => field.blur())
  await renames.answer(0, { status: 'not_found' })
  expect(alerts()).toEqual([expect.stringContaining('переименовать')])
  fireEvent.keyDown(field, { key: 'Escape' })
  // The field is gone but the alert remains, because the calendar still has its old name.
  expect([screen.queryByRole('textbox'), alerts().length]).toEqual([null, 1])

  // Starting a new edit is what clears the alert.
  fireEvent.click(button('Переименовать календарь «Работа»'))
  expect(alerts()).toEqual([])
  const retry = screen.getByRole('textbox')
  fireEvent.change(retry, { target: { value: ' Офис ' } })
  fireEvent.keyDown(retry, { key: 'Enter' })
  await renames.refuse(1, 'boom')
  // Nothing is typed between the refusal and this Enter: the field stays open with its text, so
  // the same name can be sent again.
  fireEvent.keyDown(retry, { key: 'Enter' })
  await renames.answer(2, { status: 'ok' })
  // The row passes on the name as the field commits it, so the spaces typed around it were trimmed
  // before `rename` was reached.
  expect(calendar.rename).toHaveBeenLastCalledWith({ connectionId: 'c1', name: 'Офис' })
  expect(alerts()).toEqual([])

  fireEvent.click(button('Удалить календарь «Работа»'))
  fireEvent.click(within(screen.getByRole('dialog')).getByText('Удалить'))
  await settle()
  // A refused deletion closes the dialog, reports the failure and leaves the calendar in the list.
  expect(alerts()).toEqual([expect.stringMatching(/^Не удалось удалить/)])
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(screen.getAllByRole('listitem')).toHaveLength(1)

  fireEvent.click(button('Переименовать календарь «Работа»'))
  const left = screen.getByRole('textbox')
  fireEvent.change(left, { target: { value: 'Дом' } })
  fireEvent.keyDown(left, { key: 'Enter' })
  await renames.refuse(3, 'boom')
  // Unlike the first blur, which sent a new name, this one follows the refusal of that very name,
  // and the field closes instead of holding the user.
  act(() => left.blur())
  expect(screen.queryByRole('textbox')).toBeNull()
})

test('a deleted calendar takes the titles of its events off the linked meetings at once', async () => {
  vi.spyOn(calendar, 'listConnections').mockResolvedValue([aConnection()])
  vi.spyOn(calendar, 'disconnect').mockResolvedValue({ status: 'ok' })
  // Both meetings carry the same event id and differ only in their connection, so a match on the
  // event alone would wrongly clear the second one too.
  const meetings = ['c1', 'c2'].map((id) =>
    aMeeting({ id, calendarConnectionId: id, calendarEventId: 'e1', calendarEventTitle: 'Ретро' }),
  )
  const { state } = await renderWithApp(<CalendarConnectionsList />, {
    api: { listMeetings: async () => meetings },
  })

  fireEvent.click(button('Удалить календарь «Работа»'))
  fireEvent.click(within(screen.getByRole('dialog')).getByText('Удалить'))
  await settle()

  // Only the title goes; the ids that link the first meeting to its event stay.
  expect(state().meetings).toEqual([{ ...meetings[0], calendarEventTitle: undefined }, meetings[1]])
})
