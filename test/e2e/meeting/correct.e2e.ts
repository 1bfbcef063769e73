/*
 * Two end-to-end scenarios edit real records through the page and then compare what was stored.
 * The first takes one meeting, seeded with text but not yet split, through splitting, speaker
 * changes, notes, title, tag and project; it then relaunches the application, checks the stored
 * record and the files, and deletes the meeting. Its steps depend on each other: each starts from
 * the text, speakers and clipboard the previous one left, so they cannot be reordered or run
 * alone. The second makes two small edits in a Markdown document and expects all the other
 * segments to be stored as they were.
 */
import fs from 'node:fs'
import path from 'node:path'
import type { Locator } from '@playwright/test'
import { card } from '../library/screen.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { mainScreen, pressKeys } from '../support/controls.ts'
import { openMeeting, seedDocument, seedMeeting, storedMeeting } from '../support/meetings.ts'
import { listen } from '../support/speech.ts'
import { expect, test } from '../support/test.ts'
import { meetingScreen } from './screen.ts'

test('a meeting is split, corrected, filed and still so after a restart, then deleted alone', async ({
  page,
  kelo,
}) => {
  const app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app, { upTo: 'text' })
  // This document serves twice: its project is the one picked from the list later, and it is the
  // record that must remain once the meeting is deleted.
  await seedDocument(kelo, app, { title: 'Устав', text: 'Правила', project: 'Альфа' })
  await page.reload()
  await card(page, meeting.title).click()
  const {
    button,
    tab,
    editor,
    menuItem,
    dialogButton,
    speakerNames,
    turns,
    typeAfter,
    alert,
    leaveEditor,
  } = meetingScreen(page)
  // Reads the disk afresh on every call, so the same helper shows the files before and after the
  // deletion. The glob yields paths relative to the meetings directory, hence the join.
  const meetingFiles = () =>
    fs
      .globSync('**/meeting.md', { cwd: kelo.meetingsDir })
      .map((file) => fs.readFileSync(path.join(kelo.meetingsDir, file), 'utf8'))

  await test.step('an edit made before the split never overwrites it', async () => {
    await typeAfter(/привет/i, ' черновик')
    await button('Разбить по спикерам').click()
    // Waiting for two names first makes the next check look at the split transcript, where the
    // draft typed before the split must be gone.
    await expect(speakerNames).toHaveCount(2)
    await expect(editor('Транскрипт')).not.toContainText('черновик')
  })

  await test.step('speakers are renamed, added and merged', async () => {
    // Typed after the split, so this edit has to last: the file check after the relaunch looks for
    // it.
    await typeAfter(/пятницу/, ' вечером')
    await speakerNames.first().click()
    // 81 characters is one over the limit of 80 that the alert names. The rejected name must stay
    // in the field, together with its message, even after a visit to another tab.
    await page.keyboard.insertText('я'.repeat(81))
    await page.keyboard.press('Enter')
    await expect(speakerNames.first()).toHaveValue('я'.repeat(81))
    await tab('Аудио').click()
    await tab('Транскрипт').click()
    await expect(speakerNames.first()).toHaveValue('я'.repeat(81))
    await expect(alert).toHaveText('Не больше 80 символов')
    await speakerNames.first().fill('Анна')
    await page.keyboard.press('Enter')

    // The new speaker takes over this turn, and focus lands on the turn's name. Text typed there
    // must not leak into the transcript.
    await turns('Анна').last().click()
    await menuItem('Новый спикер').click()
    await expect(turns('Спикер 3')).toBeFocused()
    await page.keyboard.type('Гость')
    await expect(editor('Транскрипт')).not.toContainText('Гость')
    await expect(page.getByText('Транскрипт · 3 участника')).toBeVisible()

    await editor('Транскрипт').focus()
    // The whole transcript is copied while Спикер 2 still has a turn. The next step pastes this
    // clipboard after that speaker has been merged away.
    await pressKeys(page, 'ControlOrMeta+a', 'ControlOrMeta+c')
    await button('Действия со спикером Спикер 2').click()
    await expectAccessible(menuItem('Объединить с…'))
    await menuItem('Объединить с…').click()
    await expectAccessible(menuItem('Спикер 3'))
    await menuItem('Спикер 3').click()
    await dialogButton('Объединить').click()
    // One turn was given to the new speaker and one arrives with the merge, which makes two.
    await expect(turns('Спикер 3')).toHaveCount(2)
    await expect(tab('Транскрипт')).toBeFocused()
    // Focus is on the tab here, outside the text, so this undo must not reach back to the rename.
    // The next one is pressed inside the editor and must not undo the merge either: two names
    // remain, where an undone merge would show three.
    await page.keyboard.press('ControlOrMeta+z')
    await expect(speakerNames.first()).toHaveValue('Анна')
    await editor('Транскрипт').press('ControlOrMeta+z')
    await expect(speakerNames).toHaveCount(2)
  })

  await test.step('turns copied before a restart bring back no speaker who is gone', async () => {
    const texts = async () => (await storedMeeting(app, meeting))?.segments.map(({ text }) => text)
    const before = await texts()
    // The clipboard outlives the reload while the page's own state does not, so the paste meets an
    // editor that knows nothing of the copy.
    await page.reload()
    await openMeeting(page, app, meeting)
    await editor('Транскрипт').focus()
    await pressKeys(page, 'ControlOrMeta+End', 'ControlOrMeta+v')
    await leaveEditor()
    // A second greeting in the joined texts proves that the paste was stored. Without this wait,
    // the comparison after the undo could pass before anything had changed.
    await expect.poll(async () => (await texts())?.join()).toMatch(/привет.*привет/i)
    await editor('Транскрипт').press('ControlOrMeta+z')
    await leaveEditor()
    await expect.poll(texts).toEqual(before)
  })

  await test.step('it gets notes, a title, a tag and a project', async () => {
    await tab('Заметки').click()
    await button('Без типа').click()
    await expect(page.getByRole('menu')).toBeVisible()
    await expect(page.getByText('Заметок нет')).toBeHidden()
    // A missing box gives NaN, which is never less than 50, so the poll goes on until both the
    // menu and the button are laid out.
    const top = async (box: Locator) => (await box.boundingBox())?.y ?? Number.NaN
    const gap = async () => (await top(page.getByRole('menu'))) - (await top(button('Без типа')))
    await expect.poll(async () => Math.abs(await gap())).toBeLessThan(50)
    await page.getByRole('menuitemradio', { name: 'Задача' }).click()
    await editor('Заметки').locator('.notes-block-text').click()
    await page.keyboard.type('Позвонить в банк')
    // Enter and x make a second note; going up to the end of the first and pressing Enter opens an
    // empty one between them. As the first note already has a type, the first button still reading
    // 'Без типа' belongs to that empty note.
    await pressKeys(page, 'Enter', 'x', 'ArrowUp', 'End', 'Enter')
    await button('Без типа').first().click()
    await page.getByRole('menuitemradio', { name: 'Вопрос' }).click()
    await expect(editor('Заметки')).toBeFocused()
    await page.keyboard.type('Кто')
    // Empties the first note and moves the caret to another one, so the undo that follows must
    // restore text in a note the caret has left.
    await pressKeys(page, 'ArrowUp', 'Home', 'Shift+End', 'Delete', 'ArrowDown')
    await page.keyboard.press('ControlOrMeta+z')
    // Listening starts before the press, so the announcement cannot be missed.
    const heard = await listen(page)
    await button('Копировать').click()
    await expect(button('Скопировано')).toBeVisible()
    await expect.poll(heard).toEqual(['Скопировано'])
    // The list has a single entry, so one press writes to the clipboard once. Typed notes carry
    // their type in brackets and the untyped one is a bare item.
    expect((await app.host.seen()).clipboard).toEqual([
      { text: '- (задача) Позвонить в банк\n- (вопрос) Кто\n- x' },
    ])

    await button('действия с записью').click()
    await expectAccessible(menuItem('Переименовать запись'))
    await menuItem('Переименовать запись').click()
    await page.keyboard.type(' Бюджет ')
    await expectAccessible(page.locator('input:focus'))
    await page.keyboard.press('Enter')
    await expect(button('действия с записью')).toBeFocused()

    await page.locator('.meeting-header .tag-add').click()
    await page.keyboard.type('финансы')
    await page.keyboard.press('Enter')
    await page.getByRole('combobox', { name: 'Проект' }).click()
    await expectAccessible(page.getByRole('listbox'))
    await page.getByRole('option', { name: 'Альфа' }).click()
    await expect(page.getByRole('combobox', { name: 'Проект' })).toHaveText('Альфа')
  })

  await app.quit()
  const again = await kelo.launch()
  // Read through the second launch, so the values come from storage. The arrays must match in
  // length, while fields not named here are ignored.
  expect(await storedMeeting(again, meeting)).toMatchObject({
    project: 'Альфа',
    tags: ['финансы'],
    notes: [
      { text: 'Позвонить в банк', type: 'task' },
      { text: 'Кто', type: 'question' },
      { text: 'x' },
    ],
  })
  // The s flag lets the pattern run across lines. The full stop is optional because the edit was
  // typed at the end of the line, after any punctuation there.
  expect(meetingFiles().join()).toMatch(/Анна: привет.*\n.*Спикер 3: .*пятницу\.? вечером/is)

  await openMeeting(page, again, { id: meeting.id, title: 'Бюджет' })
  const exported = kelo.scratch('exported.md')
  // The answer to the save dialog has to be in place before the press that opens it.
  await again.host.willAnswer('saveFile', exported)
  await button('Скачать').click()
  await expect(button('Скачано')).toBeVisible()
  expect(fs.readFileSync(exported, 'utf8')).toMatch(/^\[00:0\d\] Анна: привет/i)

  await button('действия с записью').click()
  await menuItem('Удалить запись').click()
  await expectAccessible(dialogButton('Удалить'))
  await dialogButton('Удалить').click()
  await expect(mainScreen(page, 'library')).toBeVisible()
  // An array pattern also fixes the length, so the document must be the only record left, just as
  // its file must be the only one on disk.
  expect(await again.bridge.kelo.listMeetings()).toMatchObject([{ title: 'Устав' }])
  expect(meetingFiles()).toEqual([expect.stringContaining('Правила')])
})

test('one word changed in a Markdown document leaves the rest as it was', async ({
  page,
  kelo,
}) => {
  // Each block holds notation that a pass through an editor could easily rewrite: two emphasis
  // styles, star bullets with a nested number, an aligned table column, and code full of
  // underscores and asterisks.
  const text = [
    '# План запуска',
    'Вводный __абзац__ со *звёздочками*.',
    '## Шаги',
    '* собрать отзывы\n* починить поиск\n  1. по тегам',
    '| Кто | Срок |\n|-----|:----:|\n| Анна | май |',
    '```py\nimport re\n# ядро\ndef __init__(a, b): return a*b*c\n```',
  ].join('\n\n')
  const app = await kelo.launch()
  const document = await seedDocument(kelo, app, { title: 'План', text })
  await page.reload()
  await openMeeting(page, app, document)
  const { typeAfter, leaveEditor } = meetingScreen(page)

  await page.getByText('собрать отзывы').click({ position: { x: 40, y: 10 } })
  await page.keyboard.press('End')
  await page.keyboard.type(' клиентов')
  await typeAfter('def __init__(a, b): return a*b*c', ' # __ok__')
  await leaveEditor()
  // Applies the same two edits to the seeded segments: 'a*b*c' becomes 'a*b*c # __ok__', with no
  // escapes added inside the code. Segments holding neither phrase pass through unchanged and so
  // must be stored exactly as seeded.
  const edited = (text: string) =>
    text.replace('отзывы', 'отзывы клиентов').replace('a*b*c', 'a*b*c # __ok__')
  await expect
    .poll(async () => (await storedMeeting(app, document))?.segments.map(({ text }) => text))
    .toEqual(document.segments.map(({ text }) => edited(text)))
})
