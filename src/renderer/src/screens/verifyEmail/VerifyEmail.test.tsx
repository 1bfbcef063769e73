/*
 * Exercises the code step as a whole: a button built on `useConfirmEmail`, the dialog, and the app
 * state between them. The tests make the service calls succeed or fail, press or paste, and move
 * fake time on before they look at the result. Fake time is needed because answers pass through
 * `atLeast`, which holds them back.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { anAccount } from '../../../../../test/support/builders.ts'
import { pageObjects, push } from '../../../../../test/support/page/fakePage.ts'
import { renderWithApp } from '../../../../../test/support/page/startApp.tsx'
import { useConfirmEmail } from './useConfirmEmail.ts'
import { VerifyEmail } from './VerifyEmail.tsx'

/**
 * The code in brackets makes this a wrong-code answer; with the status alone it would count as
 * `generic`.
 */
const WRONG_CODE = new Error('Kelo backend: HTTP 400 [verification_code_invalid]')
const ACCOUNT = anAccount({ email: 'anna@example.com', emailVerified: false })

/**
 * Prints the bare error kind, so a test can compare it without a translation.
 */
function ConfirmButton() {
  const { confirm, busy, error } = useConfirmEmail()
  return (
    <button type="button" data-testid="confirm" disabled={busy} onClick={confirm}>
      {error}
    </button>
  )
}

const renderPage = () =>
  renderWithApp(
    <>
      <ConfirmButton />
      <VerifyEmail />
    </>,
    { api: { getAuth: async () => ACCOUNT, refreshMe: async () => ACCOUNT } },
  )

/**
 * Long enough for `atLeast` to release an answer, and inside `act` so that React has drawn the
 * result.
 */
const waitOutBusy = () => act(() => vi.advanceTimersByTimeAsync(400))

/**
 * `fireEvent.click` does not move the focus as a real click can, so it is set by hand. The dialog
 * then has an element to return it to.
 */
function pressConfirm() {
  screen.getByTestId('confirm').focus()
  fireEvent.click(screen.getByTestId('confirm'))
}

/**
 * Six digits pasted into the first box complete the code, which starts a check at once.
 */
const pasteCode = () =>
  fireEvent.paste(screen.getByLabelText('Цифра 1 из 6'), {
    clipboardData: { getData: () => '123456' },
  })

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('confirming mails a code and opens the dialog, which gives the focus back', async () => {
  const { kelo, events } = await renderPage()
  pressConfirm()
  await waitOutBusy()

  expect(kelo.resendVerificationEmail).toHaveBeenCalledWith(ACCOUNT.email, 'confirm')
  expect(screen.getByRole('dialog').textContent).toMatch(/Новый код отправлен на anna.*через 1:00/)
  expect(document.activeElement).toBe(screen.getByLabelText('Цифра 1 из 6'))

  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  expect(document.activeElement).toBe(screen.getByTestId('confirm'))
  expect(events().filter(([name]) => name !== 'app_start')).toEqual([
    ['email_code_shown', { surface: 'modal' }],
    ['email_code_closed', { surface: 'modal', action: 'close' }],
  ])
})

// Only the 429 opens the dialog, because a code mailed a moment ago will do. The other two open
// none, so the text falls back to an empty string, which `/^$/` matches.
test.each([
  ['Kelo backend: HTTP 429', 'rateLimited', /Код отправлен на.*через 1:00/],
  ['Kelo backend: HTTP 500', 'generic', /^$/],
  ['fetch failed', 'offline', /^$/],
])('a mailing that fails with "%s" is %s', async (message, error, dialogText) => {
  const { kelo } = await renderPage()
  kelo.resendVerificationEmail.mockRejectedValue(new Error(message))
  pressConfirm()
  await waitOutBusy()

  expect(screen.getByTestId('confirm').textContent).toBe(error)
  expect(screen.queryByRole('dialog')?.textContent ?? '').toMatch(dialogText)
})

test('the fifth wrong code counts though the dialog has closed, and stops the next', async () => {
  const check = vi.spyOn(pageObjects.keloAccount, 'verifyEmailCode').mockRejectedValue(WRONG_CODE)
  const { actions, store } = await renderPage()
  // Four are on record, so the next wrong answer makes 4 + 1 = 5 and reaches the limit.
  act(() => store.set({ verifyEmailOpen: 'modal', wrongCodeAnswers: 4 }))
  pasteCode()
  // Comes while the first check is running and must not start another.
  pasteCode()
  act(actions.closeVerifyEmail)
  await waitOutBusy()

  // A new opening reads the count from the app state, so the alert stands before any request.
  act(actions.openVerifyEmail)
  expect(screen.getByRole('alert').textContent).toContain('Слишком много попыток')
  pasteCode()
  expect(check).toHaveBeenCalledOnce()
})

test('without a connection no answer is counted and no countdown starts', async () => {
  const offline = new Error('fetch failed')
  vi.spyOn(pageObjects.keloAccount, 'verifyEmailCode').mockRejectedValue(offline)
  const { actions, kelo, state } = await renderPage()
  kelo.resendVerificationEmail.mockRejectedValue(offline)
  act(actions.openVerifyEmail)

  // Pasting and resending report the lost connection through the same alert.
  for (const ask of [pasteCode, () => fireEvent.click(screen.getByText('Отправить код ещё раз'))]) {
    ask()
    await waitOutBusy()
    expect(screen.getByRole('alert').textContent).toContain('Нет соединения')
  }
  expect(state()).toMatchObject({ wrongCodeAnswers: 0, codeSentAt: null })
})

test('answers that arrive after a sign-out leave nothing for the next account', async () => {
  vi.spyOn(pageObjects.keloAccount, 'verifyEmailCode').mockRejectedValue(WRONG_CODE)
  const { actions, state } = await renderPage()
  // Leaves a mailing unanswered, and the paste below adds a check, so both answers arrive after
  // the sign-out.
  pressConfirm()
  act(actions.openVerifyEmail)
  pasteCode()
  act(() => push('kelo:authLoggedOut'))
  await waitOutBusy()

  expect(state()).toMatchObject({ verifyEmailOpen: false, wrongCodeAnswers: 0, codeSentAt: null })
})
