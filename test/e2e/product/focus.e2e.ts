/*
 * Checks where the keyboard focus is after a click on an empty spot, in three situations that
 * could bring it back or lose it: a dialog closing, a rename ending and a button vanishing. Each
 * step clicks beside everything and then expects no focused control, or that a key press changes
 * nothing.
 */
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { meetingScreen } from '../meeting/screen.ts'
import { mainScreen } from '../support/controls.ts'
import { importDialog } from '../support/imports.ts'
import { openMeeting, seedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'

test('who has clicked beside everything is given nothing to type into, nor to press', async ({
  page,
  kelo,
}) => {
  const app = await kelo.launch()
  const { button, editor, menuItem, typeAfter } = meetingScreen(page)
  const spoken = await seedMeeting(kelo, app, { title: 'Планёрка' })
  const silent = await seedMeeting(kelo, app, { title: 'Звонок', upTo: 'audio' })
  // Matches only a control that has the focus at that moment, so a count of zero means that there
  // is nothing to type into or press.
  const pressable = mainScreen(page).locator(':is(button, input, [contenteditable=true]):focus')
  const clickBeside = () => mainScreen(page).click({ position: { x: 4, y: 300 } })
  await page.reload()

  await test.step('after a dialog that came by itself', async () => {
    await openMeeting(page, app, spoken)
    await typeAfter(/привет/, ' всем')
    await clickBeside()
    await expect(pressable).toHaveCount(0)
    const text = await editor('Транскрипт').innerText()
    await app.host.openFile(writeSampleRecording(kelo.scratch('demo.wav')))
    await expect(importDialog(page)).toBeVisible()
    await page.keyboard.press('Escape')
    await expect(importDialog(page)).toBeHidden()
    // If closing the dialog had returned the focus to the editor, this would add a space and the
    // text would differ.
    await page.keyboard.press('Space')
    expect(await editor('Транскрипт').innerText()).toBe(text)
  })

  await test.step('after a new name', async () => {
    await button('действия с записью').click()
    await menuItem(/^Переименовать/).click()
    await page.keyboard.type('Бюджет')
    await clickBeside()
    await expect(page.getByRole('heading', { level: 1, name: 'Бюджет' })).toBeVisible()
    // A count of zero can pass at once, so one frame is awaited first, giving a late change of
    // focus time to show.
    await page.evaluate(() => new Promise(requestAnimationFrame))
    await expect(pressable).toHaveCount(0)
  })

  await test.step('after work that has taken its button away', async () => {
    await openMeeting(page, app, silent)
    // Holding the worker keeps the transcription unfinished until the click beside has been made.
    await app.host.holdWorker('asrWorker')
    await button('Расшифровать').click()
    await clickBeside()
    await app.host.releaseWorker('asrWorker')
    await expect(editor('Транскрипт')).toBeVisible()
    await expect(button('Копировать')).toBeVisible()
    await page.keyboard.press('Space')
    await expect(pressable).toHaveCount(0)
  })
})
