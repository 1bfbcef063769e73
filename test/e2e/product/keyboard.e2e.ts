/*
 * Records, titles, annotates and corrects a meeting with key presses alone, then checks what was
 * stored. Each step first reaches its control through `tabTo`, so the test fails if a control on
 * the way cannot be reached by Tab. The final poll reads the stored meeting and compares title,
 * note, speakers and segments.
 */
import type { Locator } from '@playwright/test'
import { meetingScreen } from '../meeting/screen.ts'
import { button } from '../support/controls.ts'
import { storedMeetings } from '../support/meetings.ts'
import {
  notesEditor,
  prepareCapture,
  recordButton,
  recordUntil,
  WHOLE_SCRIPT_SEC,
} from '../support/recording.ts'
import { expect, test } from '../support/test.ts'

/**
 * Bounds the walk, so that a focus trap ends in a failed assertion instead of an endless loop.
 */
const MOST_STOPS = 60

/** Presses Tab until the control has the focus. One that Tab skips, or a trap on the way, fails. */
async function tabTo(control: Locator): Promise<void> {
  await expect(control).toBeVisible({ timeout: 60_000 })
  for (let stop = 0; stop < MOST_STOPS; stop += 1) {
    // Asked before each press, so a control that already has the focus costs no Tab.
    if (await control.evaluate((element) => element === document.activeElement)) break
    await control.page().keyboard.press('Tab')
  }
  await expect(control).toBeFocused()
}

test('from Record to a corrected transcript by keyboard alone', async ({ page, kelo }) => {
  const app = await kelo.launch()
  const { keyboard } = page
  const { editor, speakerNames } = meetingScreen(page)
  await prepareCapture(page)

  await tabTo(recordButton(page))
  await keyboard.press('Enter')
  await tabTo(page.getByLabel('название встречи'))
  await keyboard.type('Бюджет')
  await tabTo(notesEditor(page))
  // The leading exclamation mark makes the note a task. It is not part of the stored text, as the
  // last check shows.
  await keyboard.type('!Позвонить в банк')
  await recordUntil(page, WHOLE_SCRIPT_SEC)
  await tabTo(button(page, 'Остановить и расшифровать'))
  await keyboard.press('Enter')

  await tabTo(speakerNames.first())
  await keyboard.type('Анна')
  await keyboard.press('Enter')
  await tabTo(editor('Транскрипт'))
  // Puts the caret behind the existing words, so that the addition ends the first segment.
  await keyboard.press('End')
  await keyboard.type(' на май')
  await tabTo(recordButton(page))

  await expect
    .poll(async () => (await storedMeetings(app))[0])
    .toMatchObject({
      title: 'Бюджет',
      notes: [{ text: 'Позвонить в банк', type: 'task' }],
      speakers: [{ name: 'Анна' }, { name: 'Спикер 2' }],
      segments: [{ text: expect.stringMatching(/бюджет проекта на май$/) }, {}, {}],
    })
})
