/*
 * Checks the transcript editor, where each turn is a segment with an id, a speaker, a time and a
 * flag named ai. The tests seed segments, open the gallery page, edit by keyboard, menu and
 * clipboard, and compare the recorded saves with whole segments, so that a change to a neighbour
 * shows as well. An edited text turns its ai flag to false, while untouched segments must come
 * back exactly as they were seeded. The "note" and "plain" buttons show the same segments in two
 * other forms.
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

const HELLO = { id: 'g1', speakerId: 's1', tc: '00:01', text: 'Привет всем', ai: true }
const YES = { id: 'g2', speakerId: 's2', tc: '00:21', text: 'Да', ai: true }
/**
 * A segment made by the editor gets a fresh id, known only by its form.
 */
const NEW_ID = expect.stringMatching(/^seg-[0-9a-f-]{36}$/)

const editorOf = (page: Page) => page.getByRole('textbox', { name: 'Transcript' })

test('a transcript is corrected, split, joined, reassigned, undone and redone', async ({
  page,
  gallery,
}) => {
  await seed(page, [HELLO, YES])
  await gallery.open('transcript')
  const editor = editorOf(page)
  const lastSave = async () => (await gallery.reported('save first')).at(-1)

  await caretAfter(editor, 'Привет')
  await expect(editor.locator('.is-active')).toHaveAttribute('data-segment-id', 'g1')
  await editor.getByText('00:21').click()
  await expect(editor).toBeFocused()
  await editor.blur()
  // A click on a time reports a seek and edits nothing, so there is no save yet and lastSave gives
  // undefined.
  expect([await gallery.reported('seek'), await lastSave()]).toEqual([['00:21'], undefined])
  await expect(editor.locator('.is-active')).toHaveCount(0)

  await caretAfter(editor, 'Привет')
  await page.keyboard.press('Delete')
  await page.keyboard.press('Enter')
  await page.keyboard.type('и ')
  await editor.blur()
  // The new time follows from where the turn was split. Without the deleted space, 6 of 10 letters
  // stand before the caret, and the turns are 20 seconds apart: 1 + 20 * 0.6 = 13.
  const rest = { id: NEW_ID, speakerId: 's1', tc: '00:13', text: 'и всем', ai: false }
  expect(await lastSave()).toEqual([{ ...HELLO, text: 'Привет', ai: false }, rest, YES])

  await caretAfter(editor, 'и ')
  // The first two presses remove what was typed, and the third joins the turns. The join puts a
  // space between them, so the first text is back.
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Backspace')
  await owner(page, 'Flush')
  const hello = { ...HELLO, ai: false }
  expect(await lastSave()).toEqual([hello, YES])

  const name = editor.locator('[data-segment-id="g2"] .who')
  await name.press('Enter')
  await expect(name).toHaveAttribute('aria-expanded', 'true')
  await page.getByRole('menu').getByText('Анна').click()
  await expect(name).toBeFocused()
  // A new speaker is not a correction of the text, so the ai flag stays true.
  expect(await lastSave()).toEqual([hello, { ...YES, speakerId: 's1' }])
  await owner(page, 'Rename')
  await expect(name).toHaveText('Анна+')

  await page.keyboard.press('ControlOrMeta+z')
  await expect(name).toContainText('Константин')
  expect(await lastSave()).toEqual([hello, YES])
  await page.keyboard.press('ControlOrMeta+Shift+z')
  // The first entry has both speakers. The reassignment leaves s1 alone, undo brings s2 back and
  // redo takes it away again. The rename changes no id and adds no entry.
  expect(await gallery.reported('speakers')).toEqual([['s1', 's2'], ['s1'], ['s1', 's2'], ['s1']])

  await name.click()
  await page.getByRole('menu').getByText('Склеить с предыдущей').click()
  // The name that opened the menu goes away with its turn, so the focus has to move to the text.
  await expect(editor).toBeFocused()
  expect(await lastSave()).toEqual([{ ...hello, text: 'Привет всем Да' }])

  await page.keyboard.press('ControlOrMeta+z')
  await expect(editor.getByRole('paragraph')).toHaveText(['Привет всем', 'Да'])
  await caretAfter(editor, 'всем')
  // Delete at the end of a turn joins it with the next one, with the same space as Backspace and
  // the menu.
  await page.keyboard.press('Delete')
  await expect(editor.getByRole('paragraph')).toHaveText(['Привет всем Да'])
})

test('a caret that a screen reader has put into another turn stays there', async ({
  page,
  gallery,
}) => {
  await seed(page, [HELLO, YES])
  await gallery.open('transcript')
  const editor = editorOf(page)
  await caretAfter(editor, 'Привет')
  await editor.blur()

  const answer = editor.getByText('Да', { exact: true })
  // The browser gives the focus to the text around a selection.
  await answer.evaluate(({ firstChild }) => getSelection()?.collapse(firstChild, 0))
  await expect(editor).toBeFocused()
  // The letters must land in the second turn, where the selection is, and not after "Привет",
  // where the editor last had its caret.
  await page.keyboard.type('Ну ')
  await expect(editor.getByRole('paragraph')).toHaveText(['Привет всем', 'Ну Да'])

  await editor.blur()
  // The new place is also the one that is remembered: after a blur the caret returns behind "Ну ".
  await editor.focus()
  await page.keyboard.type('да. ')
  await expect(editor.getByRole('paragraph')).toHaveText(['Привет всем', 'Ну да. Да'])
})

test('one edit of a document changes nothing else in it', async ({ page, gallery }) => {
  // Each text has something that a Markdown writer would tidy up: \r\n, asterisks as bullets,
  // underscores for emphasis, an uneven table, a tab in code. The third is empty, and the last
  // begins like a numbered item.
  const texts = [
    '# План\r\n\r\n1. раз\r\n   * _два_\r\n',
    '## Смета\n\n| a \\| b | __c__ |\n|---|---|\n\n- один\n    - слово\n\n```py\ndef __init__(*a):\n\n\tpass\n```',
    '',
    '2024. Был хороший год',
  ]
  const segments = texts.map((text, index) => ({ ...HELLO, id: `n${index}`, tc: '—', text }))
  await seed(page, segments)
  await gallery.open('transcript')
  await owner(page, 'note')
  const editor = editorOf(page)
  for (const text of ['# План', '* два', '| a | b | c |', 'def __init__(*a):', '2024. Был']) {
    await expect(editor).toContainText(text)
  }

  // Full of characters that Markdown gives a meaning to. They are saved as typed, with no
  // backslash added.
  const typed = ' 2 * 3 * 4 < a_b & C:\\x https://example.com/a_b_c !'
  await caretAfter(editor, 'слово')
  await page.keyboard.type(typed)
  await editor.blur()

  // The expected text is the seed with one word replaced, so the rest of that segment has to match
  // character by character.
  const edited = { ...segments[1], text: texts[1]?.replace('слово', `слово${typed}`), ai: false }
  expect((await gallery.reported('save first')).at(-1)).toEqual([
    segments[0],
    edited,
    ...segments.slice(2),
  ])
})

test('running text keeps its segments through Enter, Backspace and a paste', async ({
  page,
  gallery,
}) => {
  await seed(page, [HELLO, YES])
  await gallery.open('transcript')
  await owner(page, 'plain')
  const editor = editorOf(page)

  await caretAfter(editor, 'всем')
  await page.keyboard.type('!')
  // Enter in running text makes a paragraph inside the segment, saved as an empty line, and not a
  // new segment.
  await page.keyboard.press('Enter')
  await page.keyboard.type('Начнём.')
  await page.keyboard.press('Backspace')
  // Steps from the end of the first segment into the second, so "Ну " belongs to the other
  // speaker.
  await page.keyboard.press('ArrowRight')
  await page.keyboard.type('Ну ')
  await caretAfter(editor, 'Да')
  // A paste does make new segments. They take the speaker and the time of the one they are pasted
  // into, but get ids of their own.
  await paste(page, { 'text/plain': ', **раз**\n\nдва' })
  // Each row becomes a line with its cells parted by a space. The first one continues the text at
  // the caret, giving "дваАнна 10", and the second starts a new segment.
  const rows = '<tr><td>Анна</td><td>10</td></tr>\n<tr><td><p>20</p></td><td><p>Борис</p></td></tr>'
  await paste(page, { 'text/html': `<table>${rows}</table>` })
  // The numbers are written out from 9 on, and the inner list stays with its item as a paragraph
  // of the same segment.
  await paste(page, {
    'text/html': '<ol start="9"><li><p>x</p></li><li>y<ul><li>z</li></ul></li></ol>',
  })
  await expect(editor.locator('strong')).toHaveText('раз')
  await owner(page, 'Flush')
  await editor.blur()

  expect((await gallery.reported('save first')).at(-1)).toEqual([
    { ...HELLO, text: 'Привет всем!\n\nНачнём', ai: false },
    { ...YES, text: 'Ну Да, **раз**', ai: false },
    { ...YES, id: NEW_ID, text: 'дваАнна 10', ai: false },
    { ...YES, id: NEW_ID, text: '20 Борис9. x', ai: false },
    { ...YES, id: NEW_ID, text: '10. y\n\n- z', ai: false },
  ])
})

test('turns that are moved keep their speakers and times, but come to another meeting as text', async ({
  page,
  gallery,
}) => {
  const bye = { ...HELLO, id: 'g3', tc: '00:40', text: 'Пока' }
  await seed(page, [HELLO, YES, bye])
  await gallery.open('transcript')
  const editor = editorOf(page)
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const saves = () => gallery.reported('save first')
  const keys = (...names: string[]) => pressKeys(page, ...names)

  await editor.focus()
  // Cutting everything and pasting it back restores the same ids, speakers and times. The same
  // holds for the two partial cuts below, so there is nothing to save after all three.
  await keys('ControlOrMeta+a', 'ControlOrMeta+x', 'ControlOrMeta+v')
  await expect(editor).toContainText('Пока')
  await caretAfter(editor, 'Привет')
  await keys('Shift+ArrowDown', 'Shift+ArrowDown', 'ControlOrMeta+x', 'ControlOrMeta+v')
  await expect(editor).toContainText('Пока')
  // From behind, since the toolkit undoes a caret that comes to the very start soon after a focus.
  await keys('ArrowUp', 'Home', 'Shift+ControlOrMeta+Home', 'ControlOrMeta+x', 'ControlOrMeta+v')
  await expect(editor).toContainText('Привет')
  await editor.blur()
  expect(await saves()).toEqual([])

  await caretAfter(editor, 'всем')
  // The caret steps into the second turn first, so that two whole turns are cut and the first is
  // left alone.
  await keys('ArrowRight', 'Shift+ControlOrMeta+End', 'ControlOrMeta+x')
  await caretAfter(editor, 'Привет')
  await keys('ControlOrMeta+v')
  await editor.blur()
  // The moved turns split the first one in the middle. They keep their own ids and times, and the
  // rest, " всем", gets a new id but the time of the turn it came from.
  expect((await saves()).at(-1)).toEqual([
    { ...HELLO, text: 'Привет', ai: false },
    YES,
    bye,
    { ...HELLO, id: NEW_ID, text: ' всем', ai: false },
  ])

  await owner(page, 'Other meeting')
  await caretAfter(editor, 'Another meeting')
  // In another meeting the cut turns are just text: "Да" joins the line at the caret, and both
  // take the speaker found there, though "Да" belonged to s2.
  await keys('ControlOrMeta+v')
  await editor.blur()
  expect(await gallery.reported('save second')).toMatchObject([
    [
      { speakerId: 's1', text: 'Another meetingДа' },
      { speakerId: 's1', text: 'Пока' },
    ],
  ])
})

test('an edit goes to its own meeting, survives a failed save and yields to a replacement', async ({
  page,
  gallery,
}) => {
  await seed(page, [YES])
  await gallery.open('transcript')
  const editor = editorOf(page)
  const text = editor.locator('p')
  const saved = (text: string) => [{ ...YES, text, ai: false }]

  await caretAfter(editor, 'Да')
  await page.keyboard.type('!')
  await owner(page, 'Other meeting')
  // The undo history must not reach across meetings, or the first one's text would be saved to the
  // second.
  await editor.press('ControlOrMeta+z')
  await expect(text).toHaveText('Another meeting')
  await owner(page, 'Send new content')
  // New content is held back while the editor has the focus and is shown after the blur.
  await expect(text).toHaveText('Another meeting')
  await editor.blur()
  await expect(text).toHaveText('Written elsewhere')
  await editor.press('ControlOrMeta+z')
  await owner(page, 'Other meeting')
  expect(await gallery.reported('save first')).toEqual([saved('Да!')])
  expect(await gallery.reported('save second')).toEqual([])

  await owner(page, 'Fail saves')
  await caretAfter(editor, 'Да!')
  await page.keyboard.type('?')
  await editor.blur()
  await owner(page, 'Flush')
  // Flush tells its caller that the text is not saved, and the edit stays in the editor to be sent
  // again.
  await expect.poll(() => gallery.reported('flush')).toEqual([false])
  await owner(page, 'Mend saves')
  await editor.focus()
  // Turning the editor to read only sends the edit a third time, now that saves work again.
  await owner(page, 'Read only')
  await expect(editor).toHaveAttribute('contenteditable', 'false')
  // One good save, then three tries of the next edit: at the blur, at the flush and at the switch
  // to read only.
  const attempts = [saved('Да!'), saved('Да!?'), saved('Да!?'), saved('Да!?')]
  expect(await gallery.reported('save first')).toEqual(attempts)

  await owner(page, 'Read only')
  await caretAfter(editor, 'Да')
  await page.keyboard.type('stale')
  // The text typed just before is dropped with the old content, so the list of attempts does not
  // grow.
  await owner(page, 'Replace')
  await expect(text).toHaveText('Written elsewhere')
  expect(await gallery.reported('save first')).toEqual(attempts)
})

test('hostile text in a segment or a paste runs, loads and opens nothing', async ({
  page,
  gallery,
}) => {
  const harm = watchForHarm(page)
  await seed(page, [{ ...YES, text: HOSTILE_MARKDOWN }])
  await gallery.open('transcript')
  const editor = editorOf(page)

  // Inside the editor a click on a link is for placing the caret, so no window may open.
  await editor.getByRole('link', { name: 'open' }).click()
  await caretAfter(editor, '</script> ')
  await paste(page, { 'text/html': HOSTILE_HTML })
  await expect(editor).toContainText('pasted under run')
  await editor.blur()

  // The web address is the one link. The javascript: address of the seed stays text, and the
  // pasted one keeps only its word.
  await expect(editor.getByRole('link')).toHaveCount(1)
  expect(await gallery.reported('save first')).toMatchObject([
    [{ text: HOSTILE_MARKDOWN.replace('</script> ', '</script> pasted under run') }],
  ])
  expect(await harm()).toEqual([])
})
