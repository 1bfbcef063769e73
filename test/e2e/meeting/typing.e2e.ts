/*
 * Checks that the caret, the stored text, the undo history and the scroll position survive
 * interruptions. In the first test an import dialog or a menu breaks into the typing, which then
 * goes on without a click, so the words land correctly only if focus and caret were restored. The
 * next two compare storage with the screen while the caret is still in the text, after a killed
 * process and after Escape. The last fills a meeting with a long transcript and looks for the same
 * turn after changing tabs and window size.
 */
import { writeSampleRecording } from '../../support/generatedModels/speechWav.ts'
import { importDialog } from '../support/imports.ts'
import { openMeeting, seedDocument, seedMeeting, storedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'
import { meetingScreen } from './screen.ts'

test('typing goes on where it was after a dialog, a menu and a way through the other controls', async ({
  page,
  kelo,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  const summaryMd = '## Итоги\n\nпервое\n\nвторое'
  await app.bridge.kelo.saveSummary({ meetingId: meeting.id, summaryMd })
  const document = await seedDocument(kelo, app, { title: 'Устав', text: 'раз\n\nдва\n\nтри' })
  // The project bears the name later typed as title and tag, so a lookup by text alone could
  // confuse them.
  await app.bridge.kelo.createProject('Бюджет на май')
  await page.reload()
  const { button, tab, editor, menuItem, speakerNames, turns, typeAfter } = meetingScreen(page)
  const recording = writeSampleRecording(kelo.scratch('sample.wav'))

  // A file opened from outside brings up a dialog over whatever is being typed, and Escape closes
  // it again. Callers must have a caret in some text beforehand, because they type on directly
  // afterwards.
  async function dismissImport() {
    await app.host.openFile(recording)
    await expect(importDialog(page)).toBeVisible()
    await page.keyboard.press('Escape')
    await expect(importDialog(page)).toBeHidden()
  }

  await openMeeting(page, app, meeting)
  await typeAfter(/спасибо/, ' раз')
  await dismissImport()
  await page.keyboard.type(' два')
  await expect(editor('Транскрипт')).toContainText(/спасибо раз два$/i)

  // The caret is left by keyboard this time: two Tabs from the last speaker name lead back to the
  // text, and typing must resume at its old end.
  await speakerNames.last().focus()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await expect(editor('Транскрипт')).toBeFocused()
  await page.keyboard.type(' три')
  await expect(editor('Транскрипт')).toContainText(/спасибо раз два три$/i)

  // The last turn goes to the other speaker and back, with one letter typed after each menu, hence
  // the double letter at the end. The second move also returns the turn to Спикер 1, whose last
  // turn is used below.
  for (const [from, to] of [
    ['Спикер 1', 'Спикер 2'],
    ['Спикер 2', 'Спикер 1'],
  ] as const) {
    await turns(from).last().click()
    await page.getByRole('menuitemradio', { name: to }).click()
    await page.keyboard.type('я')
  }
  await expect(editor('Транскрипт')).toContainText(/трияя$/i)

  // The words go to the start of the last turn. Once it is joined to the previous one, the caret
  // must sit in the middle of the merged text, right after them.
  await page.keyboard.press('Home')
  await page.keyboard.type('но ')
  await turns('Спикер 1').last().click()
  await menuItem('Склеить с предыдущей').click()
  await page.keyboard.type('это ')
  await expect(editor('Транскрипт')).toContainText('в пятницу но это хорошо')

  // The keys are the accessible names of the fields that each entry opens, which lets the loop
  // find the field by the same string.
  const names = {
    'название записи': async () => {
      await button('действия с записью').click()
      await menuItem('Переименовать запись').click()
    },
    async 'новый тег'() {
      // And not the project of that name.
      await expect(button('действия с записью')).toBeFocused()
      await button('Добавить тег').click()
    },
  }
  for (const [name, begin] of Object.entries(names)) {
    await begin()
    // Nothing clears the title field first, so typing has to replace the old title entirely for
    // the exact value below to match.
    await page.keyboard.type('Бюджет')
    await dismissImport()
    await page.keyboard.type(' на май')
    await expect(editor(name)).toHaveValue('Бюджет на май')
    await page.keyboard.press('Enter')
  }

  await tab('Саммари').click()
  await typeAfter('первое', ' раз')
  await dismissImport()
  await page.keyboard.type(' два')
  // The text of the blocks is read without separators: 'Итоги', 'первое раз два' and 'второе' run
  // together.
  await expect(editor('Саммари')).toHaveText('Итогипервое раз двавторое')

  await tab('Заметки').click()
  await editor('Заметки').pressSequentially('первая')
  await page.keyboard.press('Enter')
  await page.keyboard.type('вторая')
  await dismissImport()
  await page.keyboard.type(' раз')
  // This button belongs to the first note while the caret is in the second. Setting the type must
  // not pull the caret along, so the next word still joins the second note.
  await button('Без типа').first().click()
  await page.getByRole('menuitemradio', { name: 'Задача' }).click()
  await page.keyboard.type(' два')
  await expect(editor('Заметки')).toContainText('вторая раз два')

  await openMeeting(page, app, document)
  await typeAfter('два', ' раз')
  await dismissImport()
  await page.keyboard.type(' два')
  await expect(editor('Текст')).toHaveText('раздва раз дватри')
})

test('corrections are stored while the caret stays in the text, and survive a crash', async ({
  page,
  kelo,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  await app.bridge.kelo.saveSummary({ meetingId: meeting.id, summaryMd: 'Итоги' })
  await page.reload()
  await openMeeting(page, app, meeting)
  const { tab, editor, typeAfter } = meetingScreen(page)
  // The whole record as one string, so a single pattern can span several segments in their order.
  const stored = async () => JSON.stringify(await storedMeeting(app, meeting))

  // The asterisks must be stored as typed, without Markdown escapes. Moving on to another turn
  // does not leave the editor.
  await typeAfter(/проекта/, ' 5*3*2')
  await typeAfter(/пятницу/, ' два')
  await expect.poll(stored).toMatch(/проекта 5\*3\*2.*пятницу два/)
  // Typed on over an answer that brings the text as it was.
  await page.keyboard.type(' три')
  await expect.poll(stored).toContain('пятницу два три')
  await expect(editor('Транскрипт')).toBeFocused()
  // Each undo takes back one burst of typing, first ' три' and then ' два', though both were
  // already stored. The next words therefore follow 'пятницу' directly, and the edit in the other
  // turn stays.
  await page.keyboard.press('ControlOrMeta+z')
  await page.keyboard.press('ControlOrMeta+z')
  await page.keyboard.type(' и всё')
  await expect(editor('Транскрипт')).toContainText(/проекта 5\*3\*2.*пятницу и всё/)
  await expect.poll(stored).toContain('пятницу и всё')

  await tab('Саммари').click()
  await typeAfter('Итоги', ' и планы')
  await expect.poll(stored).toContain('Итоги и планы')
  await expect(editor('Саммари')).toBeFocused()

  // The process is killed without a normal quit, so only what was already stored while typing can
  // be found afterwards.
  await app.kill()
  const again = await kelo.launch()
  const segments = [{ text: /проекта 5\*3\*2$/ }, { text: /пятницу и всё$/ }, {}]
  expect(await storedMeeting(again, meeting)).toMatchObject({
    summaryMd: 'Итоги и планы',
    segments: segments.map(({ text = /./ }) => ({ text: expect.stringMatching(text) })),
  })
})

test('what Escape takes back in a summary can be undone, also after it was stored', async ({
  page,
  kelo,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  await app.bridge.kelo.saveSummary({ meetingId: meeting.id, summaryMd: '## Итоги\n\nсрок' })
  await page.reload()
  await openMeeting(page, app, meeting)
  const { tab, editor, typeAfter, leaveEditor } = meetingScreen(page)
  const stored = async () => (await storedMeeting(app, meeting))?.summaryMd

  await tab('Саммари').click()
  await typeAfter('срок', ' в мае')
  await expect.poll(stored).toBe('## Итоги\n\nсрок в мае')
  await page.keyboard.type(' или июне')
  // Escape goes back to the text as it was before this editing began. That covers the stored ' в
  // мае' as well as the unsaved ' или июне', and storage has to follow.
  await page.keyboard.press('Escape')
  await expect(editor('Саммари')).not.toBeFocused()
  await expect(editor('Саммари')).toHaveText('Итогисрок')
  await expect.poll(stored).toBe('## Итоги\n\nсрок')

  // Focus is outside the editor now, yet one undo restores both parts at once.
  await page.keyboard.press('ControlOrMeta+z')
  await expect(editor('Саммари')).toHaveText('Итогисрок в мае или июне')
  await leaveEditor()
  await expect.poll(stored).toBe('## Итоги\n\nсрок в мае или июне')
})

test('neither another tab nor another window size loses the place in a long transcript', async ({
  page,
  kelo,
}) => {
  const app = await kelo.launch()
  const { id: meetingId, segments } = await seedMeeting(kelo, app)
  // Sixty copies of the first segment, each with its own id and number and 25 repeated phrases,
  // make a transcript far taller than the window.
  const long = segments.slice(0, 1).flatMap((segment) =>
    Array.from({ length: 60 }, (_, n) => ({
      ...segment,
      id: `g${n}`,
      text: `№ ${n}${' и так далее'.repeat(25)}`,
    })),
  )
  const meeting = await app.bridge.kelo.saveTranscript({ meetingId, segments: long })
  await page.reload()
  await openMeeting(page, app, meeting)
  const { tab, editor } = meetingScreen(page)
  const turn = editor('Транскрипт').getByText('№ 40')

  /** Playwright's own click scrolls first, as if the tab bar did not stay in sight. */
  async function press(name: string) {
    const { x = 0, y = 0 } = (await tab(name).boundingBox()) ?? {}
    await page.mouse.click(x + 5, y + 5)
  }
  await turn.scrollIntoViewIfNeeded()
  // Taken after scrolling, so an equal box later means that the very same scroll position was
  // restored.
  const place = await turn.boundingBox()
  await press('Саммари')
  // The transcript is gone from the page while the other tab is shown, so its place has to be
  // remembered and set again.
  await expect(turn).toHaveCount(0)
  await press('Транскрипт')
  expect(await turn.boundingBox()).toEqual(place)

  // A new width wraps the lines differently and changes every offset, so the turn only has to stay
  // in view, not at the same coordinates.
  await page.setViewportSize({ width: 800, height: 700 })
  await expect(turn).toBeInViewport()
})
