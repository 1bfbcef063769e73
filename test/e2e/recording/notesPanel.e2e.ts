/*
 * Tests the notes panel beside a running recording as it is expanded, restored, hidden, shown and
 * resized at two window sizes. The first test follows the text, selection, undo history and scroll
 * offset through these changes, the second the panel's geometry and the recording controls during
 * a motion. Ordinary changes go through `changeMode`, which waits for the layout to rest. To look
 * at the middle of a motion, `freezeMotions` must be called before the click that starts it.
 */
import type { Page } from '@playwright/test'
import { expectAccessible } from '../support/accessibility.ts'
import { button } from '../support/controls.ts'
import { notesEditor, recordingScreen, startRecording, typeNotes } from '../support/recording.ts'
import { expect, test } from '../support/test.ts'

const NARROW = { width: 620, height: 560 }
const WIDE = { width: 1280, height: 800 }

const panel = (page: Page) => page.locator('#recording-notes')

/** The side columns slide to their new widths, which reflows the notes and cuts any motion short. */
async function columnsRest(page: Page) {
  await expect
    .poll(() => page.locator('.app').evaluate((app) => app.getAnimations().length))
    .toBe(0)
}

async function changeMode(page: Page, name: string) {
  // Both waits are needed: the first keeps the sliding columns from cutting the motion short, the
  // second lets the motion finish before the caller measures anything.
  await columnsRest(page)
  await button(page, name).click()
  await expect(panel(page)).not.toHaveAttribute('data-moving')
}

/** From now on the panel stands still on a motion's first frame, until something cancels it. */
async function freezeMotions(page: Page) {
  await panel(page).evaluate((element) => {
    // Set on this one element, where it hides the prototype's method. The original is still
    // called, so the animation is real, but paused at once.
    element.animate = (frames, options) => {
      const animation = Element.prototype.animate.call(element, frames, options)
      animation.pause()
      return animation
    }
  })
}

test('the notes keep their text, selection, history and scroll through every layout', async ({
  kelo,
  page,
}) => {
  await kelo.launch()
  await startRecording(page)
  // Twenty-four short lines and a last word make a list long enough to scroll. The word is block
  // 24, counted from zero.
  await typeNotes(page, `${'я\n'.repeat(24)}бюджет`)
  // Selects the last three letters of the word, which later checks look for.
  for (let count = 0; count < 3; count += 1) await page.keyboard.press('Shift+ArrowLeft')
  const list = page.locator('.rec-notes-list')
  // An odd offset that neither the top nor the bottom of the list would give by chance.
  await list.evaluate((element) => element.scrollTo(0, 37))
  const scrollTop = () => list.evaluate((element) => element.scrollTop)
  const selection = () => page.evaluate(() => String(getSelection()))

  await changeMode(page, 'Развернуть заметки')
  await expect(page.getByLabel('название встречи')).toBeHidden()
  await page.setViewportSize(NARROW)
  await expect(page.locator('[data-coach=record-stop]')).toHaveText('Расшифровать')
  await changeMode(page, 'Восстановить размер заметок')
  await expect(notesEditor(page)).toBeFocused()
  expect([await selection(), await scrollTop()]).toEqual(['жет', 37])

  await changeMode(page, 'Заметки')
  await expect(notesEditor(page)).toBeHidden()
  await page.setViewportSize(WIDE)
  await expect(page.locator('[data-coach=record-stop]')).toHaveText('Остановить и расшифровать')
  await changeMode(page, 'Заметки')
  expect(await scrollTop()).toBe(37)

  await notesEditor(page).focus()
  await expect.poll(selection).toBe('жет')
  // The undo comes after all the changes of layout, so it works only if the editor's history
  // survived them.
  await page.keyboard.press('ControlOrMeta+z')
  await expect(notesEditor(page)).not.toContainText('бюджет')
  await page.keyboard.press('ControlOrMeta+y')
  await expect(notesEditor(page)).toContainText('бюджет')

  // Leaves the recording screen altogether. The floating pill then leads back to it, with the last
  // note in view.
  await page.keyboard.press('Control+k')
  await expect(recordingScreen(page)).toBeHidden()
  await page.locator('.floating.recording').click()
  await expect(notesEditor(page).locator('.notes-block-text').nth(24)).toHaveText('бюджет')
  await expect(notesEditor(page).locator('.notes-block').last()).toBeInViewport()

  // Expanded, the list is too short for this offset, so the way back begins with it clamped.
  await list.evaluate((element) => element.scrollTo(0, 600))
  await changeMode(page, 'Развернуть заметки')
  expect(await scrollTop()).toBeLessThan(600)
  await freezeMotions(page)
  // Clicked directly, as `changeMode` would wait for a motion that has been frozen. The key on the
  // separator then interrupts it, and the full offset must return even so.
  await button(page, 'Восстановить размер заметок').click()
  await page.getByRole('separator', { name: 'Размер заметок' }).press('Shift')
  await expect.poll(scrollTop).toBe(600)
})

test('the panel is resized, and hands the transport over while it expands', async ({
  kelo,
  page,
}) => {
  await kelo.launch()
  await startRecording(page)
  const width = async () => (await panel(page).boundingBox())?.width
  await page.getByRole('separator', { name: 'Размер заметок' }).press('Shift+ArrowLeft')
  // The width before plus the step taken with Shift: 444 pixels.
  await expect.poll(width).toBe(380 + 64)
  await page.getByRole('separator', { name: 'Размер заметок' }).hover()
  await page.mouse.down()
  // The panel ends 16 pixels from the window's right edge, so dragging its left edge to 1280 - 16
  // - 500 = 764 makes it 500 wide.
  await page.mouse.move(WIDE.width - 16 - 500, 300)
  await page.mouse.up()
  await expect.poll(width).toBe(500)

  await page.locator('.rec-notes-list').click({ position: { x: 100, y: 300 } })
  await expect(notesEditor(page)).toBeFocused()
  await expectAccessible(notesEditor(page))

  await page.setViewportSize(NARROW)
  const strip = page.locator('.rec-compact-controls')
  await expectAccessible(strip)
  // The strip is measured only when the columns are still, because its box is compared exactly
  // further down.
  await columnsRest(page)
  const stripBox = await strip.boundingBox()
  await freezeMotions(page)
  const panelBox = await panel(page).boundingBox()
  await button(page, 'Развернуть заметки').click()

  const copy = page.locator('.rec-transition-controls')
  expect(await copy.boundingBox()).toEqual(stripBox)
  // Zero digits of precision allow a difference of less than half a pixel.
  expect((await panel(page).boundingBox())?.y).toBeCloseTo(panelBox?.y ?? 0, 0)
  await expect(page.locator('.rec-focus-controls')).toBeHidden()

  await panel(page).evaluate((element) => {
    // Moves the paused motion to 200 ms, so the button is pressed while the panel is on its way.
    for (const motion of element.getAnimations()) motion.currentTime = 200
  })
  await copy.getByRole('button', { name: 'Пауза' }).click()
  await expect(copy.getByRole('status')).toHaveText('Пауза')

  // Changing the window's size ends the frozen motion: the temporary controls go and the lasting
  // ones appear.
  await page.setViewportSize(WIDE)
  await expect(copy).toBeHidden()
  await expect(page.locator('.rec-focus-controls')).toBeVisible()
})
