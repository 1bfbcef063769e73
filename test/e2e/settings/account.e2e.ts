/*
 * Checks the account, the appearance and the statistics settings through the dialog, against a
 * backend whose failures the tests arrange. The account test walks one user from an unconfirmed
 * address to deletion, and lets many of the steps fail once before they succeed. The other two
 * change settings and launch the app again to see what was stored. The steps build on each other,
 * as a later one often relies on the focus, the typed text or the password that an earlier one
 * left behind.
 */
import fs from 'node:fs'
import path from 'node:path'
import manifest from '../../../package.json' with { type: 'json' }
import { typeCode } from '../firstRun/steps.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { button, pressKeys } from '../support/controls.ts'
import { seedDocument } from '../support/meetings.ts'
import { signIn, submitSignInForm } from '../support/signIn.ts'
import { listen } from '../support/speech.ts'
import { expect, test } from '../support/test.ts'
import { usageEvents } from '../support/usageEvents.ts'
import { accountButton, settingsDialog } from './dialog.ts'

test('a user changes the name and the password, confirms the address, and leaves for good', async ({
  kelo,
  page,
  backend,
}) => {
  const app = await kelo.launch()
  const account = backend.addAccount({ emailVerified: false })
  // This document lives on the device and not in the account, so it must still be there after the
  // account is deleted at the end.
  await seedDocument(kelo, app, { title: 'План', text: 'Цели' })
  await signIn(page, app, account)
  const settings = settingsDialog(page)
  await settings.open()

  backend.goOffline()
  await settings.field('Имя').fill(' Анна ')
  await settings.button('Сохранить').click()
  await expect(settings.row('Имя')).toContainText('Не удалось сохранить имя')
  await settings.button('Подтвердить почту').click()
  await expect(settings.row('Почта')).toContainText('Нет связи с сервером')
  await expectAccessible(settings.dialog)
  backend.goOnline()
  // The name is not typed again: the failed attempt must have left it in the field. The spaces
  // around it are gone by the time it reaches the account.
  await settings.button('Сохранить').click()
  await expect.poll(() => account.name).toBe('Анна')
  await expect(settings.row('Имя').getByRole('button')).toBeHidden()

  // Only the next request is refused. The code dialog opens regardless, and the reason appears in
  // the settings once Escape has closed it. Focus is then back on the button, so that Enter asks
  // for a code again.
  backend.once('POST /auth/email/resend').answer(429)
  await settings.button('Подтвердить почту').click()
  await expect(page.getByLabel('Цифра 1 из 6')).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(settings.alert).toContainText('Слишком много попыток')
  await expect(settings.button('Подтвердить почту')).toBeFocused()
  await page.keyboard.press('Enter')
  // The code exists only after the second request has got through, and typing it needs its value.
  await expect.poll(() => account.mailedCode).toBeDefined()
  await typeCode(page, account.mailedCode)
  await expect(settings.button('Подтвердить почту')).toBeHidden()
  // Only the settings remain open; the code dialog has closed by itself.
  await expect(page.getByRole('dialog')).toHaveCount(1)

  await settings.button('Сменить пароль').click()
  await settings.field('Текущий пароль').fill('not my password')
  await settings.field('Новый пароль').fill('a better password')
  await page.keyboard.press('Enter')
  await expect(settings.alert).toHaveText('Неверный текущий пароль')
  await expectAccessible(settings.alert)
  // Only the current password is filled in again. The new one must have survived the refusal,
  // because signing in with it later depends on it.
  await settings.field('Текущий пароль').fill(account.password)
  await settings.button('Сохранить пароль').click()
  await expect(settings.row('Пароль')).toContainText('Пароль изменён')
  await expect(settings.button('Сменить пароль')).toBeFocused()

  await settings.button('Выйти').click()
  await button(page, 'У меня уже есть аккаунт').click()
  await submitSignInForm(page, { email: account.email, password: 'a better password' })
  await settings.open()
  await settings.button('Удалить').click()
  // Deletion fails once. The confirmation has to stay open, since the same button is pressed again
  // without going back.
  backend.once('DELETE /auth/account').answer(500)
  await settings.button('Удалить навсегда').click()
  await expect(settings.alert).toHaveText('Не удалось удалить аккаунт')
  await expectAccessible(settings.alert)
  await settings.button('Удалить навсегда').click()

  await button(page, 'Продолжить без аккаунта').click()
  await expect(button(page, 'Открыть запись «План»')).toBeVisible()
  await expect(settings.dialog).toBeHidden()
})

test('a guest sets the language and the theme from the keyboard, and they last', async ({
  kelo,
  page,
}) => {
  const first = await kelo.launch()
  const settings = settingsDialog(page)
  await accountButton(page).press('Enter')
  await page.locator('[data-coach=templates-settings]').press('Enter')
  await expect(settings.button('Аккаунт')).toBeFocused()
  await expect(settings.dialog).not.toContainText(/Пароль|Выйти|Удалить/)
  await expect(settings.row('Версия')).toContainText(manifest.version)

  // Five steps lead from the account section to the sign-in button. A control added or removed
  // between them changes this count.
  await pressKeys(page, 'Tab', 'Tab', 'Tab', 'Tab', 'Tab')
  await expect(settings.button('Войти')).toBeFocused()
  // The first Tab reaches the language list. Escape must close the list and not the whole dialog,
  // or the keys after it would go nowhere. Enter and ArrowDown then pick the next language, and
  // Tab with Space picks the light theme.
  await pressKeys(page, 'Tab', 'Enter', 'Escape', 'Enter', 'ArrowDown', 'Enter', 'Tab', 'Space')
  await expect(settings.dialog).toHaveAccessibleName('Settings')
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'light')

  await settings.button('Open website').click()
  await expect
    .poll(async () => (await first.host.seen()).openedUrls)
    .toEqual([expect.stringMatching(/\/\?lang=en$/)])

  const heard = await listen(page)
  // Both states are pushed, but only the second may be read out: checking for an update is not
  // worth an interruption.
  for (const state of ['checking', 'available']) {
    await first.host.push('kelo:updaterStatus', { state })
  }
  await expect.poll(heard).toEqual(['A new version is available'])
  // setHours returns a timestamp for today at 09:05 local time, which is the time the row has to
  // show.
  const blocked = { blockedSince: new Date().setHours(9, 5), blockedKind: 'importBusy' }
  await first.host.push('kelo:updaterStatus', { state: 'downloading', ...blocked })
  await expect(settings.row('Updates')).toContainText(
    /Downloading… — blocked since 09:05.*: a back/,
  )
  await expect(settings.button('Check for updates')).toBeDisabled()
  await expectAccessible(settings.row('Updates'))

  await pressKeys(page, 'Escape')
  await expect(accountButton(page)).toBeFocused()
  // The title of the native file dialog is in English too, so the choice of language has also
  // reached the main process.
  await first.bridge.kelo.pickImportFile()
  expect((await first.host.seen()).dialogs).toMatchObject([{ title: 'Import audio or video' }])

  await first.quit()
  await kelo.launch()
  await settings.open()
  // The English name of the button shows that the language was kept, and its pressed state shows
  // the same for the theme.
  await expect(settings.button('Light')).toHaveAttribute('aria-pressed', 'true')
})

test('the statistics switch shows what is in force, and off means that nothing leaves', async ({
  kelo,
  page,
  backend,
}) => {
  const settings = settingsDialog(page)
  const statistics = settings.toggle('Отправлять статистику использования')
  // So many are sent at once, without waiting for the timer.
  const trackBatch = (name: 'agent_panel_opened' | 'model_downloaded') =>
    page.evaluate(async (event) => {
      for (let sent = 0; sent < 20; sent += 1) await window.kelo?.trackEvent(event)
    }, name)

  // Until the switch is off, events can only queue up.
  backend.goOffline()
  const first = await kelo.launch()
  await settings.open()
  // These twenty events are recorded while statistics are still on, but cannot leave yet.
  // Switching off must discard them too, not just stop new ones.
  await trackBatch('agent_panel_opened')

  const file = path.join(kelo.userData, 'settings.json')
  fs.renameSync(file, `${file}.aside`)
  // A folder in place of the settings file makes saving fail. The real file is put aside and moved
  // back afterwards, so the second press can succeed.
  fs.mkdirSync(file)
  await statistics.click()
  await expect(settings.alert).toHaveText('Не удалось сохранить настройку')
  // Nothing was saved, so the switch must keep showing that statistics are on.
  await expect(statistics).toBeChecked()
  fs.rmdirSync(file)
  fs.renameSync(`${file}.aside`, file)

  await statistics.click()
  await expect(settings.alert).toBeHidden()
  await expect.poll(kelo.settings).toMatchObject({ analyticsEnabled: false })
  backend.goOnline()
  // The backend can be reached again, so from here on, and during the quit, the events of both
  // batches would arrive if they were not held back.
  await trackBatch('agent_panel_opened')
  await first.quit()

  await kelo.launch()
  await settings.open()
  await expect(statistics).not.toBeChecked()
  await trackBatch('agent_panel_opened')
  await statistics.click()
  await trackBatch('model_downloaded')
  // The pattern matches any name, and the set reduces twenty equal events to one. A single event
  // from the three earlier batches would add a second name and fail the comparison.
  await expect.poll(() => new Set(usageEvents(backend, /./))).toEqual(new Set(['model_downloaded']))
})
