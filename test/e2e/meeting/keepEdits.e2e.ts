/*
 * These tests check that typed text reaches its own meeting and is not lost, whatever interrupts
 * the typing. The first two start from a shared helper that seeds a pair of meetings with
 * summaries and opens the first; going back and forth between the two shows whether an edit, a
 * dialog or an error leaks across. Failed saves are produced by making the index database refuse
 * updates. The third test ends sessions with the caret still in a text, and the last covers a
 * recording that has no text to edit.
 */
import type { Meeting } from '@kelo/shared-types'
import type { Page } from '@playwright/test'
import { expectAccessible } from '../support/accessibility.ts'
import { floatingCard } from '../support/imports.ts'
import type { Installation } from '../support/kelo.ts'
import { openMeeting, seedMeeting, storedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'
import { meetingScreen, refuseEdits } from './screen.ts'

async function launchWithTwoMeetings(page: Page, kelo: Installation) {
  const app = await kelo.launch()
  async function seed(title: string) {
    const { id: meetingId } = await seedMeeting(kelo, app, { title })
    // The meeting handed on is the one returned by this save, so its summary is already in place.
    return app.bridge.kelo.saveSummary({ meetingId, summaryMd: `Итоги: ${title}` })
  }
  // The awaits in the array run one after the other, so the second meeting is seeded only once the
  // first is complete.
  const [a, b] = [await seed('Первая'), await seed('Вторая')]
  await page.reload()
  await openMeeting(page, app, a)
  return {
    a,
    b,
    open: (meeting: Meeting) => openMeeting(page, app, meeting),
    stored: (meeting: Meeting) => storedMeeting(app, meeting),
  }
}

const textOf = (meeting?: Meeting) => meeting?.segments.map(({ text }) => text).join(' ')

test('nothing begun in one meeting reaches the next, and typed text is saved to its own', async ({
  page,
  kelo,
}) => {
  const { a, b, open, stored } = await launchWithTwoMeetings(page, kelo)
  const { button, tab, editor, menuItem, speakerNames, typeAfter, leaveEditor } =
    meetingScreen(page)
  // A full snapshot taken before anything is typed. The closing comparison covers the whole
  // record, so a stray change to any of its fields would show.
  const untouched = await stored(b)

  async function choose(item: string) {
    await button('действия с записью').click()
    await menuItem(item).click()
  }
  // Each entry starts something and deliberately leaves it unfinished: no Enter after the tag or
  // title, no answer to the deletion questions. The loop below then switches meetings at that very
  // moment.
  const beginnings = {
    transcript: () => typeAfter(/пятницу/, ' вечером'),
    async summary() {
      await tab('Саммари').click()
      await typeAfter('Итоги', ' и планы')
    },
    speakerName: () => speakerNames.first().fill('Анна'),
    async tag() {
      await page.locator('.meeting-header .tag-add').click()
      await page.keyboard.type('финансы')
    },
    deletion: () => choose('Удалить запись'),
    async audioDeletion() {
      await tab('Аудио').click()
      await button('удалить аудио').click()
    },
    async title() {
      await choose('Переименовать запись')
      await page.keyboard.type('Бюджет')
    },
  }
  for (const [name, begin] of Object.entries(beginnings)) {
    await test.step(name, async () => {
      await open(a)
      await begin()
      await open(b)
      await expect(page.getByRole('dialog')).toHaveCount(0)
      // In the second meeting, Enter would confirm a question carried over from the first, and
      // undo would pull in the first one's text. Leaving the editor afterwards gives any such
      // change the chance to be saved, where the final snapshot would catch it.
      await page.keyboard.press('Enter')
      await editor('Транскрипт').press('ControlOrMeta+z')
      await leaveEditor()
    })
  }
  // The second meeting is still open after the last round, and its audio must have survived the
  // deletion begun in the first.
  await tab('Аудио').click()
  await expect(button('удалить аудио')).toBeVisible()

  // The title typed in the last round was never confirmed with Enter, yet the meeting now goes by
  // it.
  await open({ ...a, title: 'Бюджет' })
  for (const [name, end] of [
    ['Транскрипт', /спасибо/],
    ['Саммари', 'планы'],
  ] as const) {
    await tab(name).click()
    await typeAfter(end, ' лишнее')
    await leaveEditor()
    await expect.poll(async () => JSON.stringify(await stored(a))).toContain('лишнее')
    // With the edit stored and focus moved to a button or to the title field, undo must not touch
    // the text that was left.
    for (const goOn of [() => button('Копировать').click(), () => choose('Переименовать запись')]) {
      await goOn()
      await page.keyboard.press('ControlOrMeta+z')
      await expect(editor(name)).toContainText('лишнее')
    }
    // Closes the title field opened by the second of these ways, so that it does not take the next
    // undo for itself.
    await page.keyboard.press('Escape')
    await leaveEditor()
    // The browser undoes in the text that was left.
    await page.keyboard.press('ControlOrMeta+z')
    await expect(editor(name)).not.toContainText('лишнее')
    await expect.poll(async () => JSON.stringify(await stored(a))).not.toContain('лишнее')
  }
  await tab('Транскрипт').click()
  await typeAfter(/спасибо/, ' всем')
  // This shortcut is pressed instead of leaving the editor, and the words just typed must be
  // stored all the same.
  await page.keyboard.press('ControlOrMeta+k')
  await expect.poll(async () => textOf(await stored(a))).toMatch(/вечером.* всем/)
  // Tag and speaker name were only typed and never confirmed, yet both are expected. The empty
  // object accepts any second speaker but requires that there are exactly two.
  expect(await stored(a)).toMatchObject({
    summaryMd: 'Итоги: Первая и планы',
    tags: ['финансы'],
    speakers: [{ name: 'Анна' }, {}],
  })
  expect(await stored(b)).toEqual(untouched)
})

test('a failed save is shown, waits for the next visit and is sent again', async ({
  page,
  kelo,
}) => {
  const { a, b, open, stored } = await launchWithTwoMeetings(page, kelo)
  const { button, tab, editor, menuItem, alert, turns, typeAfter, leaveEditor } =
    meetingScreen(page)
  const edits = [
    { name: 'Транскрипт', failure: 'транскрипт', type: () => typeAfter(/пятницу/, ' правка') },
    { name: 'Саммари', failure: 'саммари', type: () => typeAfter('Итоги', ' правка') },
    {
      name: 'Заметки',
      failure: 'заметку',
      type: () => editor('Заметки').pressSequentially('правка'),
    },
  ]

  for (const { name, failure, type } of edits) {
    await test.step(name, async () => {
      // The refusal is a trigger with a fixed name, so it has to be lifted before the next round
      // can create it again.
      const acceptEdits = refuseEdits(kelo)
      await tab(name).click()
      await type()
      await leaveEditor()
      await expect(alert).toContainText(`Не удалось сохранить ${failure}`)

      // The error belongs to the first meeting: the same tab of the other one shows none, and
      // coming back brings both the alert and the unsaved text.
      await open(b)
      await tab(name).click()
      await expect(alert).toHaveCount(0)
      await open(a)
      await tab(name).click()
      await expect(alert).toBeVisible()
      await expect(editor(name)).toContainText('правка')

      acceptEdits()
      // Nothing new is typed. Focusing the text and leaving it is enough to send the failed edit
      // again.
      await editor(name).focus()
      await leaveEditor()
      await expect(alert).toHaveCount(0)
    })
  }
  const saved = await stored(a)
  expect(textOf(saved)).toContain('правка')
  expect(saved).toMatchObject({ summaryMd: 'Итоги: Первая правка', notes: [{ text: 'правка' }] })

  // From here on updates stay refused until the end of the test.
  refuseEdits(kelo)
  await tab('Саммари').click()
  await typeAfter('Итоги', ' лишнее')
  await leaveEditor()
  await expect(alert).toBeVisible()
  // The letter would take the summary without the edit.
  await tab('Транскрипт').click()
  await button(/^поделиться/i).click()
  await expect(alert).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expectAccessible(alert)
  // No tab is pressed in between, so the refused sharing must itself have led back to the summary.
  // Escape then drops the unsaved edit and its alert together.
  await editor('Саммари').press('Escape')
  await expect(alert).toHaveCount(0)
  await expect(editor('Саммари')).toHaveText('Итоги: Первая правка')

  await tab('Транскрипт').click()
  await typeAfter(/спасибо/, ' всем')
  // With saving still refused, the new speaker cannot be stored: a card reports it, and the turn
  // keeps its old speaker and the focus.
  await turns('Спикер 1').last().click()
  await menuItem('Новый спикер').click()
  await expectAccessible(floatingCard(page))
  await expect(turns('Спикер 1').last()).toBeFocused()
})

test('a quit, a reload or a closed window with the caret still in a text keeps what was typed', async ({
  page,
  kelo,
}) => {
  let app = await kelo.launch()
  const meeting = await seedMeeting(kelo, app)
  await app.bridge.kelo.saveSummary({ meetingId: meeting.id, summaryMd: 'Итоги' })
  await page.reload()
  const { button, tab, editor, menuItem, speakerNames, typeAfter } = meetingScreen(page)

  // Replaces the shared variable, so every later helper call talks to the new launch instead of
  // the one that quit.
  async function restart() {
    await app.quit()
    app = await kelo.launch()
  }

  await openMeeting(page, app, meeting)
  await typeAfter(/пятницу/, ' вечером')
  // The editor is not left before the quit, so the quit itself has to save the text. The summary
  // and the notes below are treated alike.
  await restart()
  expect(textOf(await storedMeeting(app, meeting))).toContain('вечером')

  await openMeeting(page, app, meeting)
  await tab('Саммари').click()
  await typeAfter('Итоги', ' и планы')
  await restart()

  await openMeeting(page, app, meeting)
  await tab('Заметки').click()
  await editor('Заметки').pressSequentially('Позвонить')
  await restart()

  await openMeeting(page, app, meeting)
  await button('действия с записью').click()
  await menuItem('Переименовать запись').click()
  await page.keyboard.type('Бюджет')
  await app.host.closeWindow()
  // The same launch answers after its window was closed, and the test goes on using the page.
  await expect.poll(() => storedMeeting(app, meeting)).toMatchObject({ title: 'Бюджет' })

  await speakerNames.first().fill('Анна')
  await page.reload()

  // Gathers what the earlier restarts left unchecked, the summary and the note, along with the
  // name typed just before the reload.
  await expect
    .poll(() => storedMeeting(app, meeting))
    .toMatchObject({
      summaryMd: 'Итоги и планы',
      notes: [{ text: 'Позвонить' }],
      speakers: [{ name: 'Анна' }, {}],
    })
})

test('a recording without speech says so, and takes no text that it could not keep', async ({
  page,
  kelo,
}) => {
  const app = await kelo.launch()
  // An empty script makes a recording with nothing said in it, taken as far as transcription.
  const meeting = await seedMeeting(kelo, app, { script: [], durationSec: 3, upTo: 'text' })
  await page.reload()
  await openMeeting(page, app, meeting)
  const { button, tab, editor } = meetingScreen(page)

  await expect(page.getByText('Речь не распознана')).toBeVisible()
  // Neither an editor nor a download is offered, so there is no place to type text that has no
  // segments to belong to.
  await expect(editor('Транскрипт')).toHaveCount(0)
  await expect(button('Скачать')).toHaveCount(0)
  await tab('Саммари').click()
  await expect(page.getByText('Речь не распознана')).toBeVisible()
})
