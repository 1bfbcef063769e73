/*
 * Checks the floating card in its two roles, as the progress of a model download and as a notice
 * asking for consent. Faults set on the model server or the backend hold or break a request at a
 * chosen point, and the test then uses the card's own buttons to cancel, retry or accept. Later
 * steps depend on the state left by earlier ones, such as a model that is still absent after a
 * cancel.
 */
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { setupRow } from '../firstRun/steps.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { button } from '../support/controls.ts'
import { floatingCard, importDialog } from '../support/imports.ts'
import { liveTracks, prepareCapture, pressRecord } from '../support/recording.ts'
import { signIn } from '../support/signIn.ts'
import { expect, test } from '../support/test.ts'

test('the model pill follows a download through a cancel, a failure and a retry', async ({
  kelo,
  page,
  models,
}) => {
  const { host, bridge } = await kelo.launch({
    settings: { onboardingDone: false },
    platform: 'win32',
    env: models.env,
  })
  const card = floatingCard(page)
  const medium = writeSampleRecording(kelo.scratch('call.wav'))

  // Holding this file keeps the download unfinished, so there is time to see the card and cancel.
  // The pattern accepts 1 to 99 per cent, so neither 0 nor 100 would match.
  models.setFault('encoder.int8.onnx', { kind: 'stall' })
  await setupRow(page, 'Модели').getByRole('button', { name: 'Скачать' }).click()
  await expect(card).toHaveAccessibleName(/^Скачивание модели [1-9]\d?%/)
  await card.getByRole('button', { name: 'Отмена' }).click()
  await expect(card).toBeHidden()
  // The cancel must leave the model absent, because the file opened below is expected to set off
  // another download, this time a failing one.
  await expect.poll(bridge.kelo.getModelStatus).toMatchObject({ state: 'absent' })
  await button(page, 'Начать').click()

  models.setFault('encoder.int8.onnx', { kind: 'status', status: 404 })
  await host.openFile(medium)
  await expect(page.getByRole('dialog')).toHaveAccessibleName('Не удалось скачать модель')
  await expectAccessible(page.getByRole('dialog'))
  await button(page, 'Позже').click()
  await expect(card).toHaveAccessibleName('Ошибка скачивания модели')

  // Two separate promises let the speech file finish while the search file is still held, so each
  // stage can be looked at alone.
  const [speech, search] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  models.setFault('encoder.int8.onnx', { kind: 'stall', until: speech.promise })
  models.setFault('tokenizer.json', { kind: 'stall', until: search.promise })
  await card.getByRole('button', { name: 'Повторить' }).click()
  await prepareCapture(page)
  await pressRecord(page)
  await expect(page.getByRole('dialog')).toHaveAccessibleName('Модель ещё скачивается')
  // No microphone track may be open while the dialog says the model is still loading. The dialog
  // then closes by itself once the speech file arrives.
  expect(await liveTracks(page)).toEqual([])
  speech.resolve()
  await expect(page.getByRole('dialog')).toBeHidden()

  await expect(card).toContainText('Готовим умный поиск')
  // The search file is still held here, so this shows that importing needs only the speech part to
  // be ready.
  await host.openFile(medium)
  await expect(importDialog(page)).toBeVisible()
  search.resolve()
  await expect(card).toBeHidden()
})

test('the consent notice keeps its corner, and goes once the service has the acceptance', async ({
  kelo,
  page,
  backend,
}) => {
  const app = await kelo.launch()
  const account = backend.addAccount({ pdnConsent: 'outdated' })
  await signIn(page, app, account)
  const card = floatingCard(page)

  // Drags the card by its bold text towards (200, 100) in small moves. After the reload it must
  // sit at the corner offset of 18 by 16, not where the pointer let go.
  await card.locator('b').hover()
  await page.mouse.down()
  await page.mouse.move(200, 100, { steps: 4 })
  await page.mouse.up()
  await page.reload()
  await expect.poll(() => card.boundingBox()).toMatchObject({ x: 18, y: 16 })

  await card.getByRole('link', { name: 'Читать согласие' }).click()
  await expect
    .poll(async () => (await app.host.seen()).openedUrls)
    .toEqual([expect.stringMatching(/\/legal\/consent$/)])

  // Only the first acceptance fails. The card has to stay with an error, and the second click,
  // which the backend answers normally, removes it.
  backend.once('POST /consent/pdn/reaccept').answer(500)
  await button(page, 'Принимаю').click()
  await expect(card).toContainText('Не удалось подтвердить согласие')
  await button(page, 'Принимаю').click()
  await expect(card).toBeHidden()
  expect(account.pdnConsent).toBe('current')
})
