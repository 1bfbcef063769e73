/*
 * Drives the whole share dialog through its visible Russian texts, from choosing recipients to the
 * finishing steps. The bridge methods are replaced by spies whose answers each test releases by
 * hand, so a test can act while a request is still pending. Most tests therefore open the dialog,
 * answer the attendee request and only then press anything.
 */
import type { Meeting } from '@kelo/shared-types'
import type { ShareAttendee } from '@kelo/validation'
import { act, fireEvent, screen } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { alertText } from '../../../../../test/support/page/controls.ts'
import { pageObjects } from '../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { renderIn, settle } from '../../../../../test/support/page/startApp.tsx'
import { speech } from '../../lib/speech.ts'
import { ShareDraftModal } from './ShareDraftModal.tsx'

const { keloShare } = pageObjects
const GENERIC = 'Не удалось подготовить письмо. Попробуйте ещё раз'
const SUCCESS = { ok: true, toDropped: false, pasteKey: 'Ctrl+V' } as const
/**
 * One attendee of each kind that matters: only the first is `suggested` and so starts ticked, and
 * the second has no name and is found by address.
 */
const PEOPLE: ShareAttendee[] = [
  { name: 'Анна', email: 'anna@example.com', status: 'accepted', suggested: true },
  { name: '', email: 'maybe@example.com', status: 'tentative', suggested: false },
  { name: 'Вера', email: 'vera@example.com', status: 'declined', suggested: false },
]

/**
 * The spies must be in place before rendering, because the dialog asks for attendees and the last
 * mail client as soon as it appears. The meeting has a summary unless `changes` say otherwise.
 */
function open(changes: Partial<Meeting> = {}) {
  const requests = {
    attendees: lateAnswers(vi.spyOn(keloShare, 'attendees')),
    state: lateAnswers(vi.spyOn(keloShare, 'state')),
    prepare: lateAnswers(vi.spyOn(keloShare, 'prepare')),
  }
  const calls = { onClose: vi.fn(), onSignIn: vi.fn(), onShared: vi.fn() }
  const meeting = aMeeting({ summaryGenerated: true, summaryMd: 'Итоги', ...changes })
  renderIn(<ShareDraftModal meeting={meeting} isGuest={false} {...calls} />)
  return { ...requests, ...calls }
}

// By text, since a search by role takes seconds among a thousand rows.
const control = (text: string) => screen.getByText<HTMLButtonElement>(text)
/**
 * True only when both actions can be pressed. A button can be blocked by `disabled` or by
 * `aria-disabled`, so both are looked at.
 */
const canAct = () =>
  ['Создать письмо', 'Скопировать текст']
    .map(control)
    .every(({ disabled, ariaDisabled }) => !disabled && !ariaDisabled)
const mailClient = () => screen.getByRole('combobox', { name: 'Почта' })

/**
 * Settling after the click lets the resulting promises and renders finish before the next check.
 */
async function press(text: string) {
  fireEvent.click(control(text))
  await settle()
}

async function pickClient(name: string) {
  fireEvent.click(mailClient())
  await press(name)
}

test('sends the choices of the moment, and holds the dialog until the answer', async () => {
  const { attendees, state, prepare, onClose, onShared } = open()
  // Nothing can be sent while the attendees load.
  expect([screen.getByRole('status').ariaBusy, canAct()]).toEqual(['true', false])
  await attendees.answer(0, PEOPLE)
  // Selecting all and then clearing drops the suggested tick too, so the test builds its selection
  // from zero.
  await press('Выбрать всех')
  await press('Снять все')
  expect(canAct()).toBe(false)
  // Ticked in the reverse of the list order; the request below still has them in list order.
  await press('Вера')
  await press('maybe@example.com')
  await press('Саммари в тексте письма')
  await pickClient('Gmail')
  // The remembered client arrives after Gmail was picked and must not replace that pick.
  await state.answer(0, { lastClient: 'app' })

  // The second press, Escape, the close button and a new tick all come while the first request is
  // pending. None may start another request, close the dialog or change what was sent.
  await press('Создать письмо')
  await press('Скопировать текст')
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  fireEvent.click(screen.getByRole('button', { name: 'Закрыть' }))
  await press('Анна')
  expect([canAct(), onClose.mock.calls]).toEqual([false, []])
  await prepare.answer(0, SUCCESS)

  expect(keloShare.prepare).toHaveBeenCalledExactlyOnceWith({
    meetingId: 'm1',
    recipients: ['maybe@example.com', 'vera@example.com'],
    includeSummary: false,
    includeTranscript: true,
    client: 'gmail',
  })
  // The caller is told the number of recipients, here 2.
  expect(onShared.mock.calls).toEqual([[2]])
  expect(screen.getByRole('dialog', { name: 'Черновик открыт в Gmail' })).toBeTruthy()
  // This result has no saved file and no dropped addresses, so neither text may appear.
  expect(screen.queryByText(/файл|адреса/)).toBeNull()
})

test('a blank summary cannot be sent, and neither can nothing', async () => {
  await open({ summaryMd: ' ' }).attendees.answer(0, PEOPLE)
  // A summary of one space counts as missing: its switch is off and locked, and the transcript
  // alone keeps the letter sendable.
  const summary = screen.getByRole<HTMLButtonElement>('switch', { name: /ещё не создано/ })
  expect([summary.disabled, summary.ariaChecked, canAct()]).toEqual([true, 'false', true])
  // With the transcript off as well, the letter would carry nothing.
  await press('Расшифровка файлом .txt')
  expect(canAct()).toBe(false)
})

test('allows a thousand recipients and no more', async () => {
  // All 1001 start ticked because they are suggested, one over the limit; clearing `p0` leaves
  // exactly 1000, which is allowed.
  const crowd = Array.from({ length: 1001 }, (_, n): ShareAttendee => {
    return { name: '', email: `p${n}@example.com`, status: 'accepted', suggested: true }
  })
  await open().attendees.answer(0, crowd)
  const note = () => screen.queryByText('Можно выбрать не больше 1000 участников') !== null
  expect([note(), canAct()]).toEqual([true, false])
  await press('p0@example.com')
  expect([note(), canAct()]).toEqual([false, true])
})

test('tells an event without invitees from a list that could not be read', async () => {
  // A failed read must raise the alert and not claim that nobody was invited.
  await open().attendees.refuse(0, 'broken')
  expect([alertText(), screen.queryByText(/отправить некому/)]).toEqual([GENERIC, null])
  await open().attendees.answer(0, [])
  expect(screen.getAllByText(/отправить некому/)).toHaveLength(1)
})

test('a client that does not open makes copying the way on, until another is picked', async () => {
  const { attendees, state, prepare, onShared } = open()
  const primary = () => document.querySelector('.primary')?.textContent
  await attendees.answer(0, PEOPLE)
  await state.answer(0, { lastClient: 'app' })

  await press('Создать письмо')
  // The code `open_failed` makes the copy button the primary one.
  await prepare.answer(0, { ok: false, code: 'open_failed' })
  expect(alertText()).toMatch(/^Не удалось открыть почтовую программу\./)
  expect(primary()).toBe('Скопировать текст')
  // Picking another client removes the alert and gives the primary look back to the open button.
  await pickClient('Gmail')
  expect([alertText(), primary()]).toEqual([undefined, 'Создать письмо'])

  await press('Скопировать текст')
  // Index 1 is the second `prepare` call. After it fails, both buttons work again and `onShared`
  // has still not been called.
  await prepare.refuse(1, 'broken')
  expect([alertText(), canAct(), onShared.mock.calls]).toEqual([GENERIC, true, []])
})

test('a copy link confirms for a moment after each success, and reports a failure', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // Advancing the clock changes React state, hence the `act`.
  const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms))
  const { attendees, prepare } = open()
  const copyText = vi.spyOn(keloShare, 'copyText').mockResolvedValue(true)
  await attendees.answer(0, PEOPLE)
  await press('Скопировать текст')
  await prepare.answer(0, SUCCESS)

  await press('Скопировать ещё раз')
  expect(speech.get().sentences.at(-1)?.text).toBe('Скопировано')
  // The second press at 1000 ms restarts the confirmation: it still shows 1499 ms later and ends
  // at 1500.
  pass(1000)
  await press('Скопировано')
  pass(1499)
  expect(screen.queryByText('Скопировать ещё раз')).toBeNull()
  pass(1)

  // Only the next call fails; the one after it succeeds again and must clear the alert.
  copyText.mockResolvedValueOnce(false)
  await press('Скопировать ещё раз')
  expect(alertText()).toBe(GENERIC)
  await press('Скопировать ещё раз')
  expect(alertText()).toBeUndefined()
})

test('the dialogs are read out with all that they say', async () => {
  const lastShared = { lastSharedAt: '2026-03-02T10:00:00.000Z', lastSharedCount: 2 }
  const { attendees, prepare } = open(lastShared)
  const isRead = (description: RegExp) => screen.queryByRole('dialog', { description }) !== null
  await attendees.answer(0, PEOPLE)
  expect(isRead(/для 2 участников/)).toBe(true)
  await press('Выбрать всех')
  await press('Снять все')
  // Each press announces its own result, first 3 of 3 and then 0 of 3.
  const said = speech.get().sentences.slice(-2)
  expect(said.map(({ text }) => text)).toEqual(['Кому · 3 из 3', 'Кому · 0 из 3'])

  await press('Анна')
  await press('Скопировать текст')
  await prepare.answer(0, { ...SUCCESS, toDropped: true })
  // The description runs from the dropped addresses to the clipboard note, but leaves out the
  // label of the copy link.
  expect([isRead(/«Кому».*Буфер обмена/), isRead(/ещё раз/)]).toEqual([true, false])
})
