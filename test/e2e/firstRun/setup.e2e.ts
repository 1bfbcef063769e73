/*
 * Takes a first-run profile from the welcome screen through the setup screen to the main layout,
 * as a newly registered user, as a user signing in on Windows, and as a guest. Each test drives
 * the page and changes the host, the backend or the model downloads between steps, then compares
 * the usage events that reached the backend. Order matters throughout: a fault or a host state has
 * to be in place before the click that is to meet it. Two of the tests launch again at the end to
 * show that a finished setup is not asked for twice.
 */
import { expectAccessible } from '../support/accessibility.ts'
import { button } from '../support/controls.ts'
import { submitSignInForm } from '../support/signIn.ts'
import { listen } from '../support/speech.ts'
import { expect, test } from '../support/test.ts'
import { usageEvents } from '../support/usageEvents.ts'
import {
  answerMeetingSound,
  mainLayout,
  NEW_USER,
  setupRow,
  submitRegistration,
  typeCode,
} from './steps.ts'

/**
 * Prefixes of the events that belong to these screens. The tests compare whole lists, so an event
 * from elsewhere in the app would break them if it were let through.
 */
const SCREEN_EVENTS =
  /^(welcome|guest|app_(login|signup)|email_code_(shown|closed)|onboarding|access|system_audio)/

test('a new user of a Mac registers, confirms the address and sets Kelo up, once', async ({
  kelo,
  page,
  backend,
  models,
}) => {
  const first = await kelo.launch({
    settings: 'first run',
    intro: true,
    microphoneStatus: 'not-determined',
    env: models.env,
  })
  await expect(page.locator('.launch')).toBeHidden()
  await expect(page.getByRole('button')).toHaveCount(3)
  await button(page, 'Создать аккаунт').click()
  await submitRegistration(page)

  await expect(page.getByText(`Код отправлен на ${NEW_USER.email}`)).toBeVisible()
  await expect(button(page, /^Отправить код ещё раз через/)).toBeDisabled()
  await typeCode(page, '000000')
  await expect(page.getByRole('alert')).toContainText('Неверный код')
  await expectAccessible(page.getByRole('alert'))
  const account = backend.account(NEW_USER.email)
  // `typeCode` first expects empty boxes with the focus in them, so this call also proves that the
  // refused code was cleared away.
  await typeCode(page, account.mailedCode)

  await expect(page.getByRole('heading', { level: 1, name: /память ваших встреч/ })).toBeFocused()
  // Listening has to begin before the key press, or the announcement of the granted microphone
  // could be missed.
  const heard = await listen(page)
  await button(page, 'Разрешить: Микрофон').press('Enter')
  await expect(setupRow(page, 'Микрофон')).toContainText('Разрешено')
  await expect(button(page, /^Разрешить: Звук встречи/)).toBeFocused()
  await expect.poll(heard).toEqual(['Микрофон: Разрешено'])
  await expect(button(page, 'Начать')).toBeDisabled()
  await answerMeetingSound(page, 'granted')

  // Holds one model file back until `rest` resolves. Without the stall the download could finish
  // before the percentage and the focus on the switch are looked at.
  const rest = Promise.withResolvers<void>()
  models.setFault('encoder.int8.onnx', { kind: 'stall', until: rest.promise })
  await setupRow(page, 'Модели').getByRole('button', { name: 'Скачать' }).press('Enter')
  await expect(setupRow(page, 'Модели')).toContainText(/\d+%/)
  await expect(page.getByRole('switch')).toBeFocused()
  rest.resolve()
  await expect(setupRow(page, 'Модели')).toContainText('Скачаны и работают на устройстве')

  await page.getByRole('switch').click()
  await button(page, 'Начать').click()
  await expect(mainLayout(page)).toBeVisible()

  // `account` was fetched before the right code was typed; the backend updates that same object,
  // so it needs no second lookup.
  expect(account.emailVerified).toBe(true)
  await expect
    .poll(() => first.host.seen())
    .toMatchObject({ microphonePrompts: 1, openAtLogin: true })
  // Sorted before the comparison, so this checks which events came and how often, not their order.
  // The poll gives late ones time to arrive.
  await expect
    .poll(() => usageEvents(backend, SCREEN_EVENTS).toSorted())
    .toEqual([
      'app_signup_succeeded',
      'email_code_shown screen',
      'onboarding_completed',
      'onboarding_permission_result mic granted',
      'onboarding_permission_result system_audio granted',
      'onboarding_started',
      'welcome_choice sign_up',
      'welcome_shown',
    ])

  // The quit must wait for this setting, because the second launch relies on it to go straight to
  // the main layout.
  await expect.poll(kelo.settings).toMatchObject({ onboardingDone: true })
  await first.quit()
  await kelo.launch({ env: models.env })
  await expect(mainLayout(page)).toBeVisible()
})

test('on Windows a user signs in, grants the microphone in the settings and starts mid-download', async ({
  kelo,
  page,
  backend,
  models,
}) => {
  const { host, bridge } = await kelo.launch({
    settings: 'first run',
    platform: 'win32',
    microphoneStatus: 'denied',
    failing: ['loginItem'],
    env: models.env,
  })
  await button(page, 'У меня уже есть аккаунт').click()
  await submitSignInForm(page, backend.addAccount())

  await button(page, 'Открыть настройки').click()
  await expect(page.getByRole('alert')).toContainText('Доступ к микрофону не выдан.')
  await expect(button(page, 'Начать')).toBeDisabled()
  await expect(setupRow(page, 'Звук встречи')).toHaveCount(0)
  expect((await host.seen()).openedUrls).toEqual(['ms-settings:privacy-microphone'])
  // The status changes first and the focus event follows, as when a user comes back from the
  // system settings. The alert then has to go without another click.
  await host.change({ microphoneStatus: 'granted' })
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await expect(page.getByRole('alert')).toHaveCount(0)

  // The wait is set up before the click, so the console line cannot slip by. Only after the
  // refusal does an unchecked switch show that it fell back, not that the click has yet to act.
  const refusal = page.waitForEvent('console', (line) => line.text().includes('setOpenAtLogin'))
  await page.getByRole('switch').click()
  await refusal
  await expect(page.getByRole('switch')).not.toBeChecked()

  const row = setupRow(page, 'Модели')
  models.setFault('tokens.txt', { kind: 'status', status: 404 })
  await row.getByRole('button', { name: 'Скачать' }).click()
  await expect(row).toContainText('Не удалось скачать')
  await expectAccessible(row)
  // Replaces the 404 before the retry, which therefore runs into the stall and stays at a
  // percentage while setup is finished below.
  const rest = Promise.withResolvers<void>()
  models.setFault('tokens.txt', { kind: 'stall', until: rest.promise })
  await row.getByRole('button', { name: 'Повторить' }).click()
  await expect(row).toContainText(/\d+%/)

  await button(page, 'Начать').click()
  await expect(mainLayout(page)).toBeVisible()
  rest.resolve()
  // The setup row has gone with its screen, so the end of the download is read through the bridge:
  // leaving setup must not have stopped it.
  await expect.poll(bridge.kelo.getModelStatus).toMatchObject({ state: 'ready' })
  // The microphone granted later, noticed on focus, adds no second permission result; only the
  // first `denied` is counted.
  await expect
    .poll(() => usageEvents(backend, SCREEN_EVENTS).toSorted())
    .toEqual([
      'app_login_succeeded',
      'onboarding_completed',
      'onboarding_permission_result mic denied',
      'onboarding_started',
      'welcome_choice sign_in',
      'welcome_shown',
    ])
})

test('a guest is held by refused meeting sound, but not by a check that fails', async ({
  kelo,
  page,
  backend,
}) => {
  const first = await kelo.launch({ settings: 'first run' })
  await button(page, 'Создать аккаунт').click()
  // Going into the form and back shows the welcome screen a second time, hence the two
  // `welcome_shown` events below.
  await button(page, 'Назад').click()
  await button(page, 'Продолжить без аккаунта').click()

  await answerMeetingSound(page, 'denied')
  await expect(page.getByRole('alert')).toContainText('Доступ к звуку встречи отклонён.')
  await expectAccessible(page.getByRole('alert'))
  await button(page, 'Открыть настройки звука встречи').click()
  await expect
    .poll(async () => (await first.host.seen()).openedUrls)
    .toEqual([expect.stringContaining('Privacy_ScreenCapture')])
  await expect(button(page, 'Начать')).toBeDisabled()

  // The reload opens the setup screen afresh, which gives the second `onboarding_started`. It also
  // drops the replaced `getDisplayMedia`, so the next answer has to be installed again.
  await page.reload()
  // `unknown` answers with a stream that has no tracks, reported below as `no_track`. Unlike a
  // refusal, it leaves the start button usable.
  await answerMeetingSound(page, 'unknown')
  await expect(setupRow(page, 'Звук встречи')).toContainText('Не удалось проверить')
  await button(page, 'Начать').click()
  // Not sorted, unlike the other two lists: here the order of the events is checked as well.
  await expect
    .poll(() => usageEvents(backend, SCREEN_EVENTS))
    .toEqual([
      'welcome_shown',
      'welcome_choice sign_up',
      'welcome_shown',
      'welcome_choice guest',
      'guest_mode_started login',
      'onboarding_started',
      'onboarding_permission_result system_audio denied',
      'access_settings_opened system_audio',
      'onboarding_started',
      'system_audio_access_unknown onboarding no_track',
      'onboarding_completed',
    ])

  await expect.poll(kelo.settings).toMatchObject({ onboardingDone: true })
  await first.quit()
  await kelo.launch()
  await expect(mainLayout(page)).toBeVisible()
})
