/*
 * Hides the stored segments, opens a meeting to see the failure, retries once in vain and once
 * with the segments back, and expects the stored meeting to be unchanged.
 */
import { expectAccessible } from '../support/accessibility.ts'
import { mainScreen } from '../support/controls.ts'
import { openMeeting, seedMeeting, storedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'
import { hideTranscripts, meetingScreen } from './screen.ts'

test('a transcript that cannot be read says so, and comes with the next try as it was', async ({
  page,
  kelo,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  await page.reload()
  const { alert, button, editor, tab } = meetingScreen(page)

  // The library must be up before the table disappears, so that only opening the transcript fails.
  await mainScreen(page).waitFor()
  const showTranscripts = hideTranscripts(kelo)
  await openMeeting(page, app, meeting)
  await expect(alert).toContainText('Не удалось загрузить текст')
  await expect(page.getByText('2 участника')).toBeVisible()
  // With no text field on screen, nothing can be typed over a transcript that was not read.
  await expect(page.getByRole('main').getByRole('textbox')).toHaveCount(0)
  await expectAccessible(page.getByRole('main'))
  await button('Повторить').click()
  await expect(alert).toBeVisible()
  await tab('Аудио').click()
  await tab('Транскрипт').click()

  showTranscripts()
  await button('Повторить').click()
  await expect(editor('Транскрипт')).toContainText('обсудим бюджет')
  await tab('Аудио').click()
  expect(await storedMeeting(app, meeting)).toEqual(meeting)
})
