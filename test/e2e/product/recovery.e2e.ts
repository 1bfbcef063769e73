/*
 * Puts the application before a service that fails, refuses reads or never answers, and before
 * speech models that are damaged or gone. Each test sets the fault on the fake backend or model
 * server, goes through the interface as a user would, and then counts requests or reads stored
 * state to see that nothing was done twice or left half done. The order of setup matters: accounts
 * and meetings are made before the faults begin, so that only the steps under test meet them.
 */
import fs from 'node:fs'
import path from 'node:path'
import { MODEL_LAYOUT } from '../../../src/main/models/layout.ts'
import { writeGeneratedModels } from '../../support/generatedModels/modelsFolder.ts'
import { agentPanel, STREAM } from '../agent/panel.ts'
import { chooseInAccountMenu, mainLayout, NEW_USER, submitRegistration } from '../firstRun/steps.ts'
import { meetingScreen } from '../meeting/screen.ts'
import { settingsDialog } from '../settings/dialog.ts'
import { button } from '../support/controls.ts'
import { openMeeting, seedDocument, storedMeeting } from '../support/meetings.ts'
import { liveTracks, prepareCapture, pressRecord } from '../support/recording.ts'
import { signIn, submitSignInForm } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'

/**
 * Starts on the account screen instead of in guest mode.
 */
const SIGNED_OUT = { settings: { authSkipped: false } }

test('a service that fails each request once, and often answers late, only costs time', async ({
  page,
  kelo,
  backend,
}) => {
  const account = backend.addAccount()
  const app = await kelo.launch(SIGNED_OUT)
  const meeting = await seedDocument(kelo, app, { title: 'План', text: 'Бюджет утверждён.' })
  const { tab, editor, dialogButton, alert, ...screen } = meetingScreen(page)
  const panel = agentPanel(page)
  await page.reload()
  // Switched on after the meeting is stored and the page reloaded, so the setup itself meets no
  // refusals.
  backend.beShaky()

  await test.step('sign in', async () => {
    await button(page, 'У меня уже есть аккаунт').click()
    await submitSignInForm(page, account)
    await expect(page.getByRole('alert')).toHaveText('Не удалось войти. Попробуйте позже')
    await submitSignInForm(page, account)
    await expect(page.locator('.account-row')).toContainText('user1')
  })

  await test.step('make a summary', async () => {
    await openMeeting(page, app, meeting)
    await tab('Саммари').click()
    await screen.button('Сгенерировать').click()
    // Consent is asked for again after the first alert but not after the second. The summary thus
    // takes three attempts, though none of the routes counted below is requested more than twice.
    await dialogButton('Согласен, сделать саммари').click()
    await expect(alert).toBeVisible()
    await screen.button('Попробовать снова').click()
    await dialogButton('Согласен, сделать саммари').click()
    await expect(alert).toBeVisible()
    await screen.button('Попробовать снова').click()
    await expect(editor('Саммари')).toContainText('План')
  })

  await test.step('ask', async () => {
    await panel.open()
    // Waits until the model choice is filled in, so that the question is the next thing to fail.
    await expect(panel.rail.getByRole('combobox', { name: 'Выбор модели' })).toHaveText('Swift')
    await panel.ask('Какой бюджет?')
    await expect(panel.last).toContainText('попробуйте ещё раз')
    await panel.ask('Какой бюджет?')
    await expect(panel.last).toContainText('Ответ на вопрос')
  })

  await test.step('write a template', async () => {
    const settings = settingsDialog(page)
    await settings.open('Шаблоны')
    await settings.button('Создать копию').click()
    await settings.button('Создать').click()
    await expect(settings.alert).toHaveText('Не удалось сохранить шаблон')
    // The form stays open after the refusal, so the same button sends the same template again.
    await settings.button('Создать').click()
    await expect(settings.button('Копия - Стандарт')).toBeVisible()
    await settings.close()
  })

  await chooseInAccountMenu(page, 'Выйти')
  await expect(button(page, 'Создать аккаунт')).toBeVisible()

  // One that was refused, and one that was served.
  for (const route of ['POST /auth/login', 'POST /agent', STREAM, 'POST /templates'] as const)
    expect(backend.requests(route), route).toHaveLength(2)
  // Two requests but one template: the refused one left nothing behind.
  expect(account.templates).toHaveLength(1)
  // The retried summary also reached the stored meeting, not just the editor.
  expect((await storedMeeting(app, meeting))?.summaryGenerated).toBe(true)
})

test('a change that the service made is no failure, however long it refuses to be read', async ({
  page,
  kelo,
  backend,
}) => {
  await kelo.launch(SIGNED_OUT)
  // Each entry is a function that lifts its fault. They are kept so that both can be lifted
  // further down, once the main screen has appeared without these reads.
  const faults = [
    backend.always('GET /me').answer(503),
    backend.always('GET /templates').answer(503),
  ]
  await button(page, 'Создать аккаунт').click()
  await submitRegistration(page)
  await expect(mainLayout(page)).toBeVisible()
  // A single request shows that the failing reads did not make the client register again.
  expect(backend.requests('POST /auth/register')).toHaveLength(1)

  for (const heal of faults) heal()
  await expect(page.getByText(`Код отправлен на ${NEW_USER.email}`)).toBeVisible()
})

test('nobody waits for a service that never answers', async ({ page, kelo, backend }) => {
  const account = backend.addAccount()
  const app = await kelo.launch(SIGNED_OUT)
  const held = backend.once('POST /auth/login').hold()
  await button(page, 'У меня уже есть аккаунт').click()
  await submitSignInForm(page, account)
  // The sign-in must be on its way before the user turns back. Otherwise nothing would arrive
  // late.
  await held.arrived
  await button(page, 'Назад').click()
  await button(page, 'Продолжить без аккаунта').click()
  await expect(mainLayout(page)).toBeVisible()
  // The answer now comes to someone who has chosen to go on as a guest. The session it opens has
  // to be ended at the service, hence the wait for a logout, and must not be kept locally.
  held.release()
  await backend.waitForRequest('POST /auth/logout')
  expect(await app.bridge.keloAccount.hasSession()).toBe(false)

  await signIn(page, app, account)
  // Set before signing out, so the start screen has to appear without any answer to the logout.
  backend.always('POST /auth/logout').hang()
  await chooseInAccountMenu(page, 'Выйти')
  await expect(button(page, 'Создать аккаунт')).toBeVisible()
})

test('speech models that have gone are offered again, and nothing is recorded until then', async ({
  page,
  kelo,
  models,
}) => {
  const installed = path.join(kelo.userData, 'models')
  const tokens = path.join(installed, MODEL_LAYOUT.asr.dir, 'tokens.txt')
  writeGeneratedModels(installed)
  // Zeros of the same length: the file exists and has the right size, so only a look at its
  // content can tell that it is damaged.
  fs.writeFileSync(tokens, Buffer.alloc(fs.statSync(tokens).size))
  const { bridge } = await kelo.launch({ env: models.env })
  await prepareCapture(page)
  await expect(page.getByRole('dialog')).toHaveAccessibleName('Модель ещё не скачана')
  await button(page, 'Скачать модель').click()
  // Any news of the download would tell at once that a file is missing again.
  const ready = { state: 'ready' }
  await expect.poll(bridge.kelo.getModelStatus).toMatchObject({ ...ready, embedding: ready })

  // Removed only after both models report ready, so the loss happens while the application
  // believes that it has them.
  fs.rmSync(tokens)
  // Keeps the renewed download from finishing, so the dialog that says so stays up to be checked.
  models.setFault('tokens.txt', { kind: 'stall' })
  await pressRecord(page)
  await expect(page.getByRole('dialog')).toHaveAccessibleName('Модель ещё скачивается')
  // Refusing to record also means that no microphone track was left open.
  expect(await liveTracks(page)).toEqual([])
})
