/*
 * Puts the sign-in form, the registration form and the email code boxes through their failures,
 * and checks that the user can still get on afterwards. Each test launches without an account and
 * starts from the buttons of the welcome screen. Backend faults are set just before the submit
 * that is to meet them, and an untouched request gets the backend's ordinary answer. Since several
 * failures share one text, the tests first wait for a sign that the new answer has come, such as
 * an emptied field or a request count.
 */
import { expectAccessible } from '../support/accessibility.ts'
import { button, field } from '../support/controls.ts'
import { submitSignInForm } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'
import { chooseInAccountMenu, mainLayout, NEW_USER, submitRegistration, typeCode } from './steps.ts'

/**
 * With sign-in not skipped and no stored account, a launch stops at the choice of account instead
 * of opening as a guest.
 */
const SIGNED_OUT = { settings: { authSkipped: false } }

test('each failure of a sign-in or a registration has its own text and keeps the address', async ({
  kelo,
  page,
  backend,
}) => {
  const { email, password } = backend.addAccount()
  await kelo.launch(SIGNED_OUT)
  // In a window this small a message could land out of sight, which gives the viewport checks
  // below something to prove.
  await page.setViewportSize({ width: 620, height: 560 })
  await page.emulateMedia({ reducedMotion: 'reduce' })

  async function expectRefusal(text: string) {
    // The emptied password shows that the new answer has come. Without this wait, the second wrong
    // password could pass on the alert left by the first, as both have the same text.
    await expect(field(page, 'Пароль')).toHaveValue('')
    await expect(page.getByRole('alert')).toHaveText(text)
    await expect(page.getByRole('alert')).toBeInViewport()
    await expect(field(page, 'Почта')).toHaveValue(email)
  }

  await button(page, 'У меня уже есть аккаунт').click()
  await expect(field(page, 'Почта')).toBeFocused()
  const logo = await page.locator('.kelo-logo').boundingBox()
  // A password too short to register with is still sent here and refused like any other wrong one,
  // with no hint about length.
  for (const wrong of ['not the password', 'short']) {
    await submitSignInForm(page, { email, password: wrong })
    await expectRefusal('Неверная почта или пароль')
  }
  backend.once('POST /auth/login').answer(500)
  await submitSignInForm(page, { email, password })
  await expectRefusal('Не удалось войти. Попробуйте позже')
  backend.once('POST /auth/login').reset()
  await submitSignInForm(page, { email, password })
  await expectRefusal('Нет соединения. Для входа нужен интернет')

  await button(page, 'Регистрация').click()
  await expect(page.getByRole('alert')).toHaveCount(0)
  await submitRegistration(page, { email: 'anna@', password })
  await expect(page.getByText('Введите корректный адрес почты')).toBeInViewport()
  // A second press with nothing corrected has to bring the message into view again.
  await button(page, 'Зарегистрироваться').click()
  await expect(page.getByText('Введите корректный адрес почты')).toBeInViewport()
  // Seven characters, one fewer than the eight required. The form stops this and the broken
  // address itself, so no registration request has gone out by the check below.
  await submitRegistration(page, { email, password: 'seven..' })
  await expect(field(page, 'Пароль')).toHaveAccessibleDescription(/8 символов/)
  expect(backend.requests('POST /auth/register')).toEqual([])
  await submitRegistration(page, { email, password })
  await expectRefusal('Эта почта уже зарегистрирована')
  // The logo was measured on the sign-in form before any failure; neither the alerts nor the
  // change of form may have moved it.
  expect(await page.locator('.kelo-logo').boundingBox()).toEqual(logo)
  await expectAccessible(page.getByRole('alert'))

  await button(page, 'Вход').click()
  // Only the password is filled in: the address has to have come over from the registration form.
  await field(page, 'Пароль').fill(password)
  await page.keyboard.press('Enter')
  await expect(mainLayout(page)).toBeVisible()
})

test('the form links to the website, and says when a session cannot be kept', async ({
  kelo,
  page,
}) => {
  const { host } = await kelo.launch(SIGNED_OUT)
  await host.setSecretStore('unavailable')
  // The store changed after the page had loaded, so the page has to start again to take notice.
  await page.reload()

  await button(page, 'У меня уже есть аккаунт').click()
  await expect(page.getByText('вход нужно выполнять при каждом запуске')).toBeVisible()
  await button(page, 'Забыли пароль?').click()
  await button(page, 'Зарегистрироваться на сайте').click()
  await button(page, 'Регистрация').click()
  await page.getByRole('link', { name: 'Пользовательским соглашением' }).click()
  await page.getByRole('link', { name: /^Согласие/ }).press('Enter')

  // Following the links beside the consent must not tick it.
  await expect(page.getByRole('checkbox')).not.toBeChecked()
  await expect
    .poll(async () => (await host.seen()).openedUrls.map((url) => url.replace(/^.*\.com/, '')))
    .toEqual(['/forgot-password?lang=ru', '/sign-up?lang=ru', '/legal/terms', '/legal/consent'])
})

test('five wrong codes take a new one, and a throttled resend starts the minute again', async ({
  kelo,
  page,
  backend,
}) => {
  // Installed before the launch so that the resend countdown runs on this clock and a minute can
  // be skipped.
  await page.clock.install()
  await kelo.launch(SIGNED_OUT)
  await button(page, 'Создать аккаунт').click()
  await submitRegistration(page)

  for (const wrong of [1, 2, 3, 4, 5]) {
    await typeCode(page, '000000')
    // Attempts 1 to 4 show the same text, so the alert alone could be the previous one's; the
    // request count ties it to this attempt.
    await backend.waitForRequest('POST /auth/email/verify-code', wrong)
    await expect(page.getByRole('alert')).toContainText(
      wrong < 5 ? 'Неверный код' : 'Слишком много попыток',
    )
  }
  const account = backend.account(NEW_USER.email)
  // After five failures even the right code is not sent: the count below is still five.
  await typeCode(page, account.mailedCode)

  backend.once('POST /auth/email/resend').answer(429, { code: 'too_many_requests' })
  await page.clock.fastForward('01:00')
  await button(page, 'Отправить код ещё раз').click()
  await expect(page.getByRole('alert')).toHaveText('Не удалось проверить код. Попробуйте ещё раз')
  await expect(button(page, /^Отправить код ещё раз через/)).toBeDisabled()
  expect(backend.requests('POST /auth/email/verify-code')).toHaveLength(5)

  await page.clock.fastForward('01:00')
  await button(page, 'Отправить код ещё раз').click()
  await expect(page.getByText('Новый код отправлен, прежний больше не действует')).toBeVisible()
  // Read again from the same object, which now holds the code of the resend.
  await typeCode(page, account.mailedCode)
  await expect(mainLayout(page)).toBeVisible()
})

test('a late answer to a signed-out account leaves the next one to confirm its own address', async ({
  kelo,
  page,
  backend,
}) => {
  const { bridge } = await kelo.launch(SIGNED_OUT)
  await button(page, 'Создать аккаунт').click()
  await submitRegistration(page)
  await typeCode(page, '000000')
  await expect(page.getByRole('alert')).toContainText('Неверный код')

  const account = backend.account(NEW_USER.email)
  const check = backend.once('POST /auth/email/verify-code').hold()
  await typeCode(page, account.mailedCode)
  // The request must have reached the backend before the sessions are revoked, so that its answer
  // really comes late.
  await check.arrived
  backend.revokeSessions(account)
  // Makes the app run into the revoked session, which takes the page back to the welcome screen.
  await expect(bridge.kelo.refreshMe()).rejects.toThrow()
  await button(page, 'Создать аккаунт').click()
  await submitRegistration(page, { ...NEW_USER, email: 'boris@example.com' })
  await expect(page.getByText('Код отправлен на boris@example.com')).toBeVisible()

  check.release()
  await expect(page.getByRole('alert')).toHaveCount(0)
  // Had the late success been credited to the new account, these boxes would be gone. They must
  // still be empty, focused and ready to refuse a code.
  await typeCode(page, '000000')
  await expect(page.getByRole('alert')).toContainText('Неверный код')
  await button(page, 'Подтвердить позже').click()
  await expect(mainLayout(page)).toBeVisible()
  expect(await bridge.kelo.getAuth()).toMatchObject({
    email: 'boris@example.com',
    emailVerified: false,
  })

  await chooseInAccountMenu(page, 'Подтвердить почту')
  await typeCode(page, backend.account('boris@example.com').mailedCode)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.locator('.account-row')).toBeFocused()
  await chooseInAccountMenu(page, 'Выйти')
  await expect(button(page, 'Создать аккаунт')).toBeVisible()
})
