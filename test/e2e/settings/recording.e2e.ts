/*
 * Checks the recording settings on both platforms by changing what the system reports and watching
 * the rows react. The Mac test covers permissions and starting at login, the Windows test the
 * microphone link and the model downloads. Capture results and download faults are set before the
 * press that meets them, so each press has a known outcome.
 */
import { expectAccessible } from '../support/accessibility.ts'
import { button } from '../support/controls.ts'
import { prepareCapture } from '../support/recording.ts'
import { listen } from '../support/speech.ts'
import { expect, test } from '../support/test.ts'
import { focusWindow, settingsDialog } from './dialog.ts'

test('on a Mac the microphone is read on focus, and the meeting sound only on a press', async ({
  kelo,
  page,
}) => {
  const { host } = await kelo.launch({ microphoneStatus: 'denied', openAtLogin: true })
  const settings = settingsDialog(page)
  const sound = settings.row('Звук встречи')
  // Capture would succeed if it were tried. The list of opened tracks staying undefined below
  // therefore means that showing the section and reading the permission never tried it.
  await prepareCapture(page, 'granted')
  await settings.open('Запись')

  await expect(settings.row('Микрофон')).toContainText('Не разрешено')
  await expect(settings.row('Микрофон').getByRole('button')).toHaveCount(0)
  await host.change({ microphoneStatus: 'granted' })
  // The changed permission is picked up when the window gets focus, as it does when the user
  // returns from the system settings.
  await focusWindow(page)
  await expect(settings.row('Микрофон')).toContainText('Разрешение выдано')
  expect(await page.evaluate(() => window.openedTracks)).toBeUndefined()

  const heard = await listen(page)
  await prepareCapture(page, 'unknown')
  await settings.button('Проверить').click()
  await expect(sound).toContainText('Не удалось проверить доступ')
  await prepareCapture(page, 'denied')
  await settings.button('Проверить').click()
  await expect(sound).toContainText('Доступ не выдан')
  // Each result is read out once, together with what to do next.
  expect(await heard()).toEqual([
    'Не удалось проверить доступ - нажмите «Проверить»',
    'Доступ не выдан - включите его в системных настройках',
  ])
  await expectAccessible(sound)
  // The refusal must outlast a change of section, or the button that opens the system settings
  // would be gone.
  await settings.show('Хранилище')
  await settings.show('Запись')
  await settings.button('Открыть настройки звука встречи').click()
  await expect
    .poll(async () => (await host.seen()).openedUrls)
    .toEqual([expect.stringContaining('Privacy_ScreenCapture')])

  await settings.close()
  await settings.open('Запись')
  await prepareCapture(page, 'granted')
  await settings.button('Проверить').click()
  await expect(sound).toContainText('Разрешено')

  const autostart = settings.toggle('Запускать при входе в систему')
  // The system refuses the change, so the switch has to stay on and an alert has to say why. The
  // next successful press clears it.
  await host.change({ failing: ['loginItem'] })
  await autostart.click()
  await expect(settings.alert).toHaveText('Не удалось сохранить настройку')
  await expect(autostart).toBeChecked()
  await host.change({ failing: [] })
  await autostart.click()
  await expect.poll(host.seen).toMatchObject({ openAtLogin: false })
  await expect(settings.alert).toBeHidden()
})

test('on Windows the microphone has a button, and the models row follows both downloads', async ({
  kelo,
  page,
  models,
}) => {
  const { host } = await kelo.launch({
    platform: 'win32',
    microphoneStatus: 'denied',
    env: models.env,
  })
  const settings = settingsDialog(page)
  await settings.open('Запись')
  await settings.button('Открыть настройки').click()
  await expect.poll(host.seen).toMatchObject({ openedUrls: ['ms-settings:privacy-microphone'] })
  await expect(settings.row('Звук встречи')).toHaveCount(0)

  const row = settings.row('Модели')
  const textBox = () => row.locator('.set-row-text').boundingBox()
  // Measured before any download, to show later that progress text does not move or resize the
  // row.
  const idleBox = await textBox()
  models.setFault('tokens.txt', { kind: 'status', status: 404 })
  await settings.button('Скачать').click()
  await expect(settings.button('Повторить')).toBeVisible()

  // Each promise holds back one file, of the speech model and of the search model. Resolving them
  // in turn makes both stages last long enough to be seen.
  const [speech, search] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  models.setFault('tokens.txt', { kind: 'stall', until: speech.promise })
  models.setFault('tokenizer.json', { kind: 'stall', until: search.promise })
  await settings.button('Повторить').click()
  // Needs a percentage above zero, such as 7% or 40%, so that real progress is shown and not just
  // a start at 0%.
  await expect(row).toContainText(/[1-9]\d*%/)
  expect(await textBox()).toEqual(idleBox)
  await expectAccessible(row)
  speech.resolve()
  // The second stage may still be at 0%, so here any number will do.
  await expect(row).toContainText(/готовим умный поиск\d+%/)
  search.resolve()
  await expect(row).toContainText('Скачаны и работают на устройстве')

  await settings.show('Хранилище')
  await button(page, 'Показать в проводнике').click()
  await expect.poll(host.seen).toMatchObject({ openedFolders: [kelo.meetingsDir] })
})
