/*
 * Checks the summary editor, which shows Markdown as formatted text and gives Markdown back when
 * it saves. A test seeds the text, opens the gallery page, edits with real keys and pastes, and
 * then compares the saves that the gallery has recorded. Leaving the editor is what usually
 * triggers a save here, so a blur comes before most of these comparisons. The owner's buttons play
 * the surrounding app: they switch meetings, send new content or make saves fail.
 */
import type { Page } from '@playwright/test'
import { expect, test } from '../../gallery/fixture.ts'
import { pressKeys } from '../support/controls.ts'
import {
  caretAfter,
  HOSTILE_HTML,
  HOSTILE_MARKDOWN,
  owner,
  paste,
  seed,
  watchForHarm,
} from './editing.ts'

const editorOf = (page: Page) => page.getByRole('textbox', { name: 'Summary' })

test('a summary is saved only after an edit, with its structure', async ({ page, gallery }) => {
  await seed(page, '# Итоги\n\n* [ ] смета\n  * цифры\n\n|a|b|\n|-|-|\n|раз|два|\n\nКонец')
  await gallery.open('summary')
  const editor = editorOf(page)
  await expect(editor.getByRole('heading', { level: 2 })).toHaveText('Итоги')
  await caretAfter(editor, 'Конец')
  await editor.blur()
  // The seed uses asterisks and a tight table, which the editor would write differently. A visit
  // without an edit must not save that difference.
  expect(await gallery.reported('save first')).toEqual([])

  await editor.getByRole('checkbox', { name: 'смета' }).click()
  await expect(editor).toBeFocused()
  await caretAfter(editor, 'два')
  // Inside a cell a typed bar is text and is saved with a backslash, since it would otherwise
  // start a new column. The asterisks still turn into bold.
  await page.keyboard.type(' | **три**')
  await caretAfter(editor, 'Конец')
  await page.keyboard.press('Shift+Enter')
  await page.keyboard.type('**срок**')
  await paste(page, { 'text/plain': ' и *точка*' })
  await expect(editor.locator('em')).toHaveText('точка')
  await page.keyboard.press('Enter')
  await page.keyboard.type('# Планы')
  await page.keyboard.press('Enter')
  await page.keyboard.type('1) пункт')
  // The first Enter makes an empty item and the second leaves the numbered list, so that the next
  // line can start a list of tasks.
  await pressKeys(page, 'Enter', 'Enter')
  // Only the first pair of brackets holds a web address and becomes a link. The second stays text,
  // and its opening bracket is escaped in the save so that it is read as text again.
  await page.keyboard.type('- [ ] [план](https://a.example) [Ян](шеф)')
  await editor.blur()
  await editor.focus()
  await editor.blur()

  expect((await gallery.reported('save first')).at(-1)).toBe(
    '## Итоги\n\n- [x] смета\n  - цифры\n\n| a | b |\n| --- | --- |\n| раз | два \\| **три** |\n\nКонец  \n**срок** и *точка*\n\n## Планы\n\n1. пункт\n\n- [ ] [план](https://a.example) \\[Ян](шеф)',
  )
  await expect(gallery.specimen('Viewer').getByRole('link')).toHaveText('план')
})

test('Tab and Shift+Tab leave a table and a list as they are', async ({ page, gallery }) => {
  await seed(page, '- один\n- два\n\n|a|b|\n|-|-|\n|раз|три|')
  await gallery.open('summary')
  const editor = editorOf(page)
  // Both are places where an editor might use Tab for itself: the second item of a list could be
  // indented, and the last cell of a table could add a row.
  for (const text of ['два', 'три']) {
    for (const key of ['Tab', 'Shift+Tab']) {
      await caretAfter(editor, text)
      await page.keyboard.press(key)
      await expect(editor).not.toBeFocused()
    }
  }
  expect(await gallery.reported('save first')).toEqual([])
})

test('a task that is ticked by key keeps the focus', async ({ page, gallery }) => {
  await seed(page, '- [ ] смета\n- [ ] сроки')
  await gallery.open('summary')
  const task = editorOf(page).getByRole('checkbox', { name: 'сроки' })
  await task.focus()
  for (const ticked of [true, false, true]) {
    await page.keyboard.press('Space')
    await expect(task).toBeChecked({ checked: ticked })
    // A tick may redraw the task, so the focus is checked again a frame later, when a lost one
    // would show.
    await page.evaluate(() => new Promise(requestAnimationFrame))
    await expect(task).toBeFocused()
  }
  expect((await gallery.reported('save first')).at(-1)).toBe('- [ ] смета\n- [x] сроки')
})

test('pastes keep every character, and a copied list reads like one elsewhere', async ({
  page,
  gallery,
}) => {
  await seed(page, '## Итоги\n\nРост\n\n|a|b|\n|-|-|\n|раз|два|\n\n- один\n- два\n  1. три')
  await gallery.open('summary')
  const editor = editorOf(page)
  await page.context().grantPermissions(['clipboard-read'])
  const text = (plain: string) => paste(page, { 'text/plain': plain })

  await caretAfter(editor, 'Рост')
  // Each of these pastes looks like Markdown at the start of a line: a bullet, a number, a quote.
  // In the middle of a paragraph they must stay the characters they are, and line breaks become
  // spaces.
  await text(' - 15%')
  await text(' 25.')
  await text('1. мая')
  await text(' D:\\_x')
  await text(' > 5\n> 6')
  const code = ' x = 1'
  // A code editor's copy brings HTML along. The space before the x has to survive it.
  await paste(page, {
    'text/plain': code,
    'text/html': `<div style="white-space: pre"><div>${code}</div></div>`,
    'vscode-editor-data': '{"mode":"python"}',
  })
  await expect(editor).toContainText('Рост - 15% 25.1. мая D:\\_x > 5 > 6 x = 1')
  await caretAfter(editor, 'раз')
  // A cell can hold one line only, so a list pasted there, as text or as HTML, is written out with
  // its numbers: "раз" becomes "раз1. x 2. y".
  await text('1. x\n2. y')
  await expect(editor).toContainText('y')
  await caretAfter(editor, 'a')
  await paste(page, { 'text/html': '<ol><li>p</li><li>q</li></ol>' })
  await expect(editor).toContainText('q')
  await editor.blur()
  expect((await gallery.reported('save first')).at(-1)).toBe(
    [
      '## Итоги',
      'Рост - 15% 25.1. мая D:\\\\_x > 5 > 6 x = 1',
      '| a1. p 2. q | b |\n| --- | --- |\n| раз1. x 2. y | два |',
      '- один\n- два\n  1. три',
    ].join('\n\n'),
  )

  /** The editor puts its own caret back just after it gets the focus, which can undo a quick key. */
  async function selectToEnd(from: string) {
    // Repeats the whole selection until it begins with the wanted text, so a caret that was moved
    // in between costs another round, not the test.
    await expect(async () => {
      await caretAfter(editor, from)
      await pressKeys(page, 'Home', 'Shift+ControlOrMeta+End')
      expect(await page.evaluate(() => `${getSelection()}`)).toMatch(new RegExp(`^${from}`))
    }).toPass()
  }

  async function copiedFrom(start: string) {
    await selectToEnd(start)
    await page.keyboard.press('ControlOrMeta+c')
    return page.evaluate(() => navigator.clipboard.readText())
  }
  expect(await copiedFrom('один')).toBe('- один\n- два\n  1. три')

  await selectToEnd('Итоги')
  // With everything selected, Enter and a letter leave just that letter, and the heading and the
  // table are gone.
  await pressKeys(page, 'Enter', 'x')
  await expect(editor).toHaveText('x')
  await pressKeys(page, 'ControlOrMeta+a', 'Enter')
  await expect(editor).toHaveText('')
  // In an empty editor the same kind of paste does become a list, unlike in the middle of a line.
  await text('- x')
  await expect(editor.getByRole('listitem')).toHaveText('x')
  await page.keyboard.press('ControlOrMeta+a')
  await text('- а\n  - б\n    - в\n- г')
  // The copy starts one level deep, so that level is taken off: "б" moves to the margin, "в" keeps
  // one step, and "г" was at the margin already.
  expect(await copiedFrom('б')).toBe('- б\n  - в\n- г')
  await page.keyboard.press('ControlOrMeta+a')
  // Years that count down are no numbered list. They show up in the text, which the markers of a
  // real list would not.
  await text('2024. рост\n2022. спад')
  await text('- 5%\nи ещё')
  await expect(editor).toHaveText('2024. рост2022. спад- 5% и ещё')
})

test('a cell that is pasted alone is text, and merged cells come apart', async ({
  page,
  gallery,
}) => {
  await seed(page, 'Рост\n\n|a|b|\n|-|-|\n|раз|два|')
  await gallery.open('summary')
  const editor = editorOf(page)
  const cells = (html: string) => paste(page, { 'text/html': `<table>\n<tr>${html}</tr></table>` })

  // The lone cell must add no table, whether the caret is in a paragraph or in a cell.
  for (const place of ['Рост', 'два']) {
    await caretAfter(editor, place)
    await cells('<td>!</td>')
    await expect(editor).toContainText(`${place}!`)
  }
  await caretAfter(editor, 'раз')
  // Three rows are laid over the table from its first body cell. The content of a merged cell goes
  // to its first place and the others are left empty, so "два!" is overwritten with nothing and
  // two rows are added.
  await cells('<td colspan="2">x</td></tr><tr><td>y</td><td rowspan="2">z</td></tr><tr><td>w</td>')
  await expect(editor).toContainText('w')
  await editor.blur()
  expect((await gallery.reported('save first')).at(-1)).toBe(
    'Рост!\n\n| a | b |\n| --- | --- |\n| x |  |\n| y | z |\n| w |  |',
  )
})

test('an edit goes to its own meeting, is sent again after a failure, and yields to Escape', async ({
  page,
  gallery,
}) => {
  await seed(page, 'Итоги')
  await gallery.open('summary')
  const editor = editorOf(page)

  await caretAfter(editor, 'Итоги')
  await page.keyboard.type('!')
  // The switch comes before any blur, so the pending edit has to be saved to the first meeting.
  // Undo in the second must not bring the first one's text back.
  await owner(page, 'Other meeting')
  await editor.press('ControlOrMeta+z')
  await owner(page, 'Send new content')
  await expect(editor).toHaveText('Another meeting')
  await editor.blur()
  await editor.press('ControlOrMeta+z')
  await expect(editor).toHaveText('Written elsewhere')
  await owner(page, 'Other meeting')

  await owner(page, 'Fail saves')
  await caretAfter(editor, 'Итоги!')
  await page.keyboard.type('?')
  await editor.blur()
  // A second visit without typing sends the failed text again, which is why it is listed twice
  // below.
  await editor.focus()
  await editor.blur()
  await expect(editor).toHaveText('Итоги!?')
  // Escape goes back to the last text that was saved, not to the one whose save failed, and leaves
  // the editor.
  await editor.press('Escape')
  await expect(editor).toHaveText('Итоги!')
  await expect(editor).not.toBeFocused()

  await caretAfter(editor, 'Итоги')
  await page.keyboard.type('stale')
  // A replacement wins over what is being typed: "stale" is in none of the saves.
  await owner(page, 'Replace')
  await expect(editor).toHaveText('Written elsewhere')
  expect(await gallery.reported('save first')).toEqual(['Итоги!', 'Итоги!?', 'Итоги!?'])
  expect(await gallery.reported('save second')).toEqual([])
  expect(await gallery.reported('escape')).toHaveLength(1)
})

test('hostile text in a summary or a paste runs, loads and opens nothing', async ({
  page,
  gallery,
}) => {
  // Has to come before the page opens, so that what the seed itself loads is counted.
  const harm = watchForHarm(page)
  await seed(page, HOSTILE_MARKDOWN)
  await gallery.open('summary')
  const editor = editorOf(page)
  const link = gallery.specimen('Viewer').getByRole('link')

  await link.click()
  // A middle click would open a new window, which the watch would report.
  await link.click({ button: 'middle' })
  await caretAfter(editor, '</script> ')
  await paste(page, { 'text/html': HOSTILE_HTML })
  await expect(editor).toContainText('pasted under run')
  await editor.blur()

  // Of the pasted HTML only its words are left, and the hostile Markdown around them is saved
  // unchanged.
  expect(await gallery.reported('save first')).toEqual([
    HOSTILE_MARKDOWN.replace('</script> ', '</script> pasted under run'),
  ])
  expect(await harm()).toEqual([])
})
