/*
 * Checks the notes editor on its gallery page: typing, type prefixes, splitting, joining, pasting,
 * moving by arrows and the limit on length. Each test seeds the first meeting before it opens the
 * page, because the seed is installed by a script that runs on load. Results are read from the
 * screen and from the saves that the gallery has recorded, the last of which holds the whole list
 * of notes.
 */
import { expect, test } from '../../gallery/fixture.ts'
import { caretAfter, HOSTILE_HTML, owner, paste, seed, watchForHarm } from './editing.ts'

/**
 * New notes get an id from the editor, so any string will do.
 */
const id = expect.any(String)

test('notes are typed, prefixed, split, joined and pasted', async ({ page, gallery }) => {
  const harm = watchForHarm(page)
  await seed(page, [])
  await gallery.open('notes')
  const editor = page.getByRole('textbox', { name: 'Заметки' })
  const texts = editor.locator('.notes-block-text')
  const notes = async () => (await gallery.reported('save first')).at(-1)

  await expect(editor).toHaveAttribute('aria-placeholder', /^Enter начинает новую заметку/)
  await editor.locator('.is-placeholder').click()
  await page.keyboard.type('?с')
  await expect(editor).not.toHaveAttribute('aria-placeholder')
  // The note has begun with its first letter, so it keeps 0 seconds though most of it is typed a
  // minute later. The next note starts at 60. The leading question mark sets the type and leaves
  // the text.
  await owner(page, 'A minute passes')
  await page.keyboard.type('роки QA')
  await page.keyboard.press('Enter')
  await page.keyboard.type('раз')
  await page.keyboard.press('Shift+Enter')
  await page.keyboard.type('два')
  const terms = { id, text: 'сроки QA', type: 'question', atSec: 0 }
  const list = { id, text: 'раз\nдва', atSec: 60 }
  expect(await notes()).toEqual([terms, list])
  await expect(editor.locator('.notes-block-time')).toHaveText(['00:00', '01:00'])

  await caretAfter(editor, 'сроки')
  await page.keyboard.press('Enter')
  await expect(texts).toHaveText(['сроки', ' QA', 'раздва'])
  await page.keyboard.press('Backspace')
  // A pasted line break stays inside the note, as a plain \n, and the exclamation mark after it is
  // text, not a prefix.
  await paste(page, { 'text/plain': '\r\n!и' })
  await expect.poll(notes).toEqual([{ ...terms, text: 'сроки\n!и QA' }, list])

  await editor.getByRole('button', { name: 'Без типа' }).click()
  expect(await notes()).toMatchObject([{ type: 'question' }, { ...list, type: 'agreement' }])
  expect(await gallery.reported('blur')).toEqual([])
  await texts.last().click()
  await page.keyboard.press('ControlOrMeta+z')
  expect(await notes()).toMatchObject([{}, list])

  await caretAfter(editor, 'два')
  await paste(page, { 'text/html': HOSTILE_HTML })
  await expect(texts.last()).toHaveText('раздваpasted under run')
  // New content waits while the user is in the editor: two notes remain until the blur, then the
  // three that were sent appear.
  await owner(page, 'Send new content')
  await expect(texts).toHaveCount(2)
  await editor.blur()
  await expect(texts).toHaveCount(3)
  expect([await gallery.reported('blur'), await harm()]).toEqual([[null], []])
})

test('the arrow keys walk from note to note, past their times and chips', async ({
  page,
  gallery,
}) => {
  await seed(page, [
    { id: 'a', text: 'раз' },
    { id: 'b', text: 'два' },
  ])
  await gallery.open('notes')
  const editor = page.getByRole('textbox', { name: 'Заметки' })

  await caretAfter(editor, 'раз')
  // The digits show where the caret was. 1 and then 2 go to the start of the second note, two
  // steps left lead past the 2 to the end of the first, and two steps down end in the empty row
  // below.
  for (const key of [
    'ArrowRight',
    '1',
    'Home',
    '2',
    'ArrowLeft',
    'ArrowLeft',
    '3',
    'ArrowDown',
    'ArrowDown',
    '4',
  ]) {
    await page.keyboard.press(key)
  }
  await expect(editor.locator('.notes-block-text')).toHaveText(['раз3', '21два', '4'])
})

test('typing stops at the budget, but a composition is clipped only when it ends', async ({
  page,
  gallery,
}) => {
  // Leaves room for three more characters.
  const long = { id: 'a', text: 'я'.repeat(2497) }
  await seed(page, [long])
  await gallery.open('notes')
  const editor = page.getByRole('textbox', { name: 'Заметки' })
  const last = editor.locator('.notes-block-text').last()
  const notes = async () => (await gallery.reported('save first')).at(-1)
  const devtools = await page.context().newCDPSession(page)

  await last.click()
  for (const text of ['n', 'nihon', 'nihongo']) {
    await devtools.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
    await expect(last).toHaveText(text)
  }
  // The first two characters bring the total to 2499. The emoji takes two units and would make
  // 2501, so the text is cut before it, and what follows is dropped too. One place is left for the
  // "a" below.
  await devtools.send('Input.insertText', { text: '日本😀語' })
  await expect.poll(notes).toEqual([long, { id, text: '日本', atSec: 0 }])

  await page.keyboard.type('abc')
  await expect(last).toHaveText('日本a')
  expect(await notes()).toEqual([long, { id, text: '日本a', atSec: 0 }])
})
