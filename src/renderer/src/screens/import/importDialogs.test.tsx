/*
 * Drives both import dialogs through the app's own actions and checks the requests that reach the
 * mocked API. The two hosts are rendered side by side, since several cases turn on how they share
 * the screen and the keyboard. Files are either dropped or attached to an event; the latter bring
 * a prefill with a link that the API may refuse, and the dialog then comes back for a second try.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { press } from '../../../../../test/support/page/controls.ts'
import { renderWithApp, settle } from '../../../../../test/support/page/startApp.tsx'
import type { ImportPrefill } from '../../state/imports/preflight.ts'
import { storeTranscribeOnStop } from '../../state/preferences.ts'
import { ImportDialogHost } from './ImportDialog.tsx'
import { NoteImportDialog } from './NoteImportDialog.tsx'

/**
 * Starts at 23:30 on 20 September, as months count from 0, so its hour crosses midnight.
 */
const RETRO: ImportPrefill = {
  title: 'Ретро',
  eventTitle: 'Ретро',
  startedAtMs: new Date(2026, 8, 20, 23, 30).getTime(),
  durationMin: 60,
  linkEventRef: { connectionId: 'work', eventId: 'retro' },
}

const title = () => screen.getByRole<HTMLInputElement>('textbox')
const typeTitle = (value: string) => fireEvent.change(title(), { target: { value } })

/**
 * By default an import never settles, so no result changes the state after a confirmation; a test
 * that needs a refusal overrides one call. Events tracked during the start are cleared, which
 * leaves only those of the test.
 */
async function renderDialogs() {
  const pending = () => new Promise<never>(() => {})
  const app = await renderWithApp(
    <>
      <ImportDialogHost />
      <NoteImportDialog />
    </>,
    { api: { importMedia: pending, addNote: pending }, state: { defaultProject: 'Клиент' } },
  )
  app.kelo.trackEvent.mockClear()
  return {
    ...app,
    drop: (name: string) => act(() => app.actions.handleDroppedFile(`/files/${name}`, name)),
    async attach(name: string, prefill: ImportPrefill) {
      app.kelo.pickImportFile.mockResolvedValue({ path: `/files/${name}`, name })
      app.actions.attachFileToEvent(prefill)
      await settle()
    },
  }
}

test('a medium starts from the defaults, and a blank title becomes the name of the file', async () => {
  storeTranscribeOnStop(false)
  const { drop, kelo, events } = await renderDialogs()
  drop('first.wav')
  // Flips the first file's switch to on; the request for the second must still say false.
  fireEvent.click(screen.getByRole('switch'))
  drop('q3.review.mp4')
  expect(screen.getByRole('dialog', { description: 'q3.review.mp4' })).toBeTruthy()
  expect(title().value).toBe('q3.review')

  typeTitle('   ')
  await press('Расшифровать')
  expect(kelo.importMedia.mock.lastCall?.[0]).toMatchObject({
    path: '/files/q3.review.mp4',
    title: 'q3.review',
    project: 'Клиент',
    transcribe: false,
    participantCount: null,
  })
  // Each file counts as an opening of its own, as the second one gets a new form.
  expect(events()).toEqual([['import_dialog_opened'], ['import_dialog_opened']])
})

test.each(['call.wav', 'notes.md'])('the questions about %s follow their project', async (file) => {
  const { drop, actions, kelo } = await renderDialogs()
  const shown = () => screen.getByRole('combobox', { name: 'Проект' }).textContent
  drop(file)
  kelo.renameProject.mockResolvedValue(['Партнёр'])
  await act(() => actions.renameProject('Клиент', 'Партнёр'))
  expect(shown()).toBe('Партнёр')
  kelo.deleteProject.mockResolvedValue([])
  await act(() => actions.deleteProject('Партнёр'))
  expect(shown()).toBe('Без проекта')
})

test('only a start that the user has set can link an import to an event', async () => {
  const { drop, kelo } = await renderDialogs()
  const pickDay = async () => {
    await press('выбрать дату и время')
    await press(/^15 /)
  }
  for (const isPicked of [false, true]) {
    drop('voice.m4a')
    if (isPicked) await pickDay()
    await press('Расшифровать')
    // A medium sends a plain true or false, while for a note the field is true or undefined.
    expect(kelo.importMedia.mock.lastCall?.[0].undated).toBe(!isPicked)

    drop('plan.md')
    fireEvent.click(screen.getByRole('switch'))
    if (isPicked) await pickDay()
    await press('Добавить')
    expect(kelo.addNote.mock.lastCall?.[0].undated).toBe(isPicked ? undefined : true)
  }
})

test('a medium whose event is taken comes back as it was entered, and goes without the link', async () => {
  const { drop, attach, kelo, events } = await renderDialogs()
  kelo.importMedia.mockRejectedValueOnce(new Error('calendar_event_taken'))
  // The same path is already open without an event, so the attached record must replace that form,
  // not reuse it.
  drop('retro.mp4')
  await attach('retro.mp4', RETRO)
  expect(title().value).toBe('Ретро')
  screen.getByText('Ретро · 20 сентября, 23:30-00:30')
  typeTitle(' Ретро (правка) ')
  // The count starts at automatic, and one press makes it 1.
  await press('плюс')
  await press('Расшифровать')

  expect(screen.getByRole('alert').textContent).toContain('уже привязана другая встреча')
  expect(screen.queryByText('Событие')).toBeNull()
  await press('Импортировать без привязки')
  const [linked, unlinked] = kelo.importMedia.mock.calls.map(([request]) => request)
  const entered = { title: 'Ретро (правка)', participantCount: 1, startedAtMs: RETRO.startedAtMs }
  expect(linked).toMatchObject({ ...entered, linkEventRef: RETRO.linkEventRef })
  expect(unlinked).toMatchObject(entered)
  expect(unlinked).not.toHaveProperty('linkEventRef')
  // Three forms were shown, but the one after the refusal is a retry and is not counted.
  expect(events()).toEqual([['import_dialog_opened'], ['import_dialog_opened']])
})

test('a document of a three-day event with a long title stays within what an import accepts', async () => {
  const { attach, kelo } = await renderDialogs()
  kelo.addNote.mockRejectedValueOnce(new Error('calendar_event_missing'))
  // Both values exceed a limit: 300 letters are cut to 200, and 3 * 1440 = 4320 minutes to 1440.
  await attach('plan.md', { ...RETRO, title: 'я'.repeat(300), durationMin: 3 * 1440 })
  expect(screen.queryByRole('switch')).toBeNull()
  await press('Добавить')

  // With the link refused the switch appears, already on; turning it off leaves a note with a date
  // and no start or length.
  fireEvent.click(screen.getByRole('switch', { checked: true }))
  await press('Импортировать без привязки')
  const note = { path: '/files/plan.md', title: 'я'.repeat(200), project: 'Клиент' }
  const { startedAtMs, linkEventRef } = RETRO
  expect(kelo.addNote.mock.calls).toEqual([
    [{ ...note, date: '2026-09-20', startedAtMs, durationMin: 1440, linkEventRef }],
    [{ ...note, date: '2026-09-20' }],
  ])
})

test('files that arrive together take turns, and none inherits what was entered for another', async () => {
  const { drop, kelo } = await renderDialogs()
  // The medium waits while the first note is open, and the second note comes before it as well.
  for (const name of ['plan.md', 'call.wav', 'plan.md']) drop(name)
  typeTitle('Первый')
  fireEvent.click(screen.getByRole('switch'))
  await press('Добавить')
  expect(kelo.addNote.mock.lastCall?.[0]).toMatchObject({ title: 'Первый', durationMin: 60 })

  expect(title().value).toBe('plan')
  screen.getByRole('switch', { checked: false })
  await press('Отмена')
  expect(title().value).toBe('call')
  expect(document.activeElement).toBe(title())
})

test('a medium that replaces another under the dialog of a note leaves it the keyboard', async () => {
  const { drop } = await renderDialogs()
  drop('first.wav')
  await press('выбрать дату и время')
  drop('plan.md')
  // These are the medium's dialog, its open date picker and the note's dialog.
  expect(screen.getAllByRole('dialog')).toHaveLength(3)
  await userEvent.tab()
  expect(document.activeElement).not.toHaveProperty('value', 'plan')
  await userEvent.tab({ shift: true })

  // The new medium is held back, so the focus stays in the note's title until the note is
  // cancelled.
  drop('second.wav')
  expect(document.activeElement).toHaveProperty('value', 'plan')
  await press('Отмена')
  expect(document.activeElement).toHaveProperty('value', 'second')
})
