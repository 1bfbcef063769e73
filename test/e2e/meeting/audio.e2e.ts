/*
 * Follows one meeting's sound through the app: started from a note, kept playing on other screens,
 * moved by the slider, stopped by a recording and ended by deleting the audio. The `scrubber`
 * locator finds the slider on whichever meeting is open, while `pill` is the floating player. The
 * steps share one running app and its playback, so each relies on whether the one before left the
 * sound playing or paused.
 */
import { expectAccessible } from '../support/accessibility.ts'
import { openMeeting, seedMeeting } from '../support/meetings.ts'
import { startRecording } from '../support/recording.ts'
import { expect, test } from '../support/test.ts'
import { meetingScreen } from './screen.ts'

test("audio starts at a note's time, plays on everywhere and stops when it is deleted", async ({
  page,
  kelo,
}) => {
  const app = await kelo.launch()
  // The meeting is seeded as far as its audio, which leaves the transcription to be started later
  // while the sound plays.
  const meeting = await seedMeeting(kelo, app, { upTo: 'audio', durationSec: 600 })
  const other = await seedMeeting(kelo, app, { title: 'Другая' })
  await app.bridge.kelo.saveNotes({
    meetingId: meeting.id,
    notes: [{ id: 'n1', text: 'Сроки', atSec: 342 }],
  })
  await page.reload()
  const { button, tab } = meetingScreen(page)
  const scrubber = page.getByRole('slider', { name: 'позиция воспроизведения' })
  const position = async () => Number(await scrubber.inputValue())
  const pill = page.locator('.floating.playback')

  await openMeeting(page, app, meeting)
  await tab('Заметки').click()
  await button('Время заметки 05:42').click()
  await expect(button('пауза')).toBeVisible()
  await expect.poll(position).toBeGreaterThan(342)

  await openMeeting(page, app, other)
  await tab('Аудио').click()
  // The slider belongs to the meeting on the screen, so it is disabled here even though the first
  // meeting's sound plays on.
  await expect(scrubber).toBeDisabled()
  await page.keyboard.press('ControlOrMeta+k')
  await expectAccessible(pill.getByRole('button', { name: 'Пауза' }))

  // In a narrow window the agent covers the screen, and the pill moves into its header.
  await page.setViewportSize({ width: 620, height: 560 })
  await page.getByRole('button', { name: 'Открыть агента' }).click()
  // The pill has moved and not been doubled. Its button leads back to the meeting that is playing.
  await expect(pill).toHaveCount(1)
  await expectAccessible(page.locator('.rail-activity .playback-open'))
  await page.locator('.rail-activity .playback-open').click()
  await expect(scrubber).toBeVisible()
  await page.setViewportSize({ width: 1280, height: 800 })

  await openMeeting(page, app, meeting)
  await button('Расшифровать').click()
  await expect(page.getByText('Транскрипт · 2 участника')).toBeVisible()
  await tab('Аудио').click()
  await button('пауза').click()
  // Transcribing the meeting has neither stopped the sound nor sent it back to the start.
  expect(await position()).toBeGreaterThan(342)
  await scrubber.fill('100')
  // An arrow key moves by 5 seconds: 100 + 5 is 1:45. The sound is paused, so the text can be
  // compared exactly.
  await scrubber.press('ArrowRight')
  await expect(page.locator('.scrubber-times > span')).toHaveText(['1:45', '10:00'])

  await test.step('a slider in hand tells only where the user has put it', async () => {
    await button('играть').press('Enter')
    await scrubber.press('ArrowRight')
    const told = await position()
    // From 1:45 the arrow leads to about 1:50, and the shown time runs on with the sound to 1:52.
    // The slider's own value must not move meanwhile.
    await expect(page.locator('.scrubber-times > span').first()).toHaveText('1:52')
    expect(await position()).toBe(told)
    await button('пауза').press('Enter')
  })

  await test.step('a drag to the very end stops nothing until the thumb is let go', async () => {
    await button('играть').click()
    await expect(button('пауза')).toBeVisible()
    const box = (await scrubber.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
    const y = box.y + box.height / 2
    await page.mouse.move(box.x + box.width / 4, y)
    await page.mouse.down()
    // The pointer goes 20 pixels past the end, and the value stops at 600, the full length.
    await page.mouse.move(box.x + box.width + 20, y, { steps: 5 })
    await expect.poll(position).toBe(600)
    await page.mouse.move(box.x + box.width / 2, y, { steps: 5 })
    await page.mouse.up()
    // Half of 600 is 300; the lower limit allows for the thumb's width.
    await expect.poll(position).toBeGreaterThan(290)

    // Should the sound end meanwhile, it goes on from where the thumb is let go.
    await scrubber.fill('598')
    // The thumb is held while the last two seconds run out, which the play button shows. Letting
    // go at a quarter, near 150, starts the sound again from there.
    await page.mouse.down()
    await expect(button('играть')).toBeVisible()
    await page.mouse.move(box.x + box.width / 4, y, { steps: 5 })
    await page.mouse.up()
    await expect(button('пауза')).toBeVisible()
    await expect.poll(position).toBeGreaterThan(140)

    // All that reaches the slider of a double click whose first press closed a dialog over it.
    await scrubber.dispatchEvent('pointerdown')
    // No release follows the press, so the cancel has to end the hold. Otherwise the position
    // would stay where it is and the poll would fail.
    await scrubber.dispatchEvent('pointercancel')
    const held = await position()
    await expect.poll(position).toBeGreaterThan(held)
    await button('пауза').click()
  })

  await test.step('a recording stops the sound and blocks it until it ends', async () => {
    await button('играть').click()
    await expect(button('пауза')).toBeVisible()
    await startRecording(page)
    await openMeeting(page, app, meeting)
    await tab('Аудио').click()
    await expect(button('играть')).toBeDisabled()
    // Cancelling the recording from the tray unblocks the sound on the screen that is already
    // open.
    await app.host.push('kelo:trayRequestCancel')
    await expect(button('играть')).toBeEnabled()
  })

  await button('играть').click()
  await button('удалить аудио').click()
  await expectAccessible(button('Удалить'))
  await button('Удалить').click()
  await expectAccessible(page.getByText('Аудио этой встречи недоступно'))
  await tab('Заметки').click()
  await expect(page.getByText('Сроки', { exact: true })).toBeVisible()
  // The note's text outlives the audio, but its time button goes, as there is nothing left to
  // play. The deletion came during playback, so the pill has to go too.
  await expect(button('Время заметки 05:42')).toHaveCount(0)
  await expect(pill).toHaveCount(0)
})
