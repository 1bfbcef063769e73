/*
 * Runs the import actions in a started app and answers its slow API calls by hand. `startImports`
 * wraps importMedia, addNote and diarize, and a test settles a call by its index, so it decides in
 * which order overlapping imports end. The checks look at the open dialog, the job cards, the
 * meeting list and, in places, the calls sent to the API.
 */
import { WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { settle, startApp } from '../../../../../test/support/page/startApp.tsx'
import { i18n } from '../../i18n/i18n.ts'
import { allJobs } from '../jobs/slots.ts'
import type { ConfirmImportOpts } from './preflight.ts'

const linkEventRef = { connectionId: 'c1', eventId: 'e1' }

async function startImports() {
  const app = await startApp({
    api: {
      listMeetings: async () => [aMeeting({ id: 'recent' })],
      pickImportFile: async () => ({ path: '/call.mp3', name: 'call.mp3' }),
    },
  })
  const drop = (name: string) => app.actions.handleDroppedFile(`/${name}`, name)

  return {
    ...app,
    drop,
    media: lateAnswers(app.kelo.importMedia),
    notes: lateAnswers(app.kelo.addNote),
    splits: lateAnswers(app.kelo.diarize),
    cards: () => allJobs(app.state()).map(({ title, phase }) => `${title} ${phase}`),
    listed: () => app.state().meetings.map(({ id }) => id),

    // Drops and confirms in one go, which works as long as the drop opens the dialog at once.
    // Where the drop is refused, `importDialog` stays null and the confirmation does nothing.
    importMedium(title: string, opts?: Partial<ConfirmImportOpts>) {
      drop('call.mp3')
      app.actions.confirmImport({ title, project: 'P', startedAtMs: 0, transcribe: true, ...opts })
    },
  }
}

describe('the way in', () => {
  // Three starts after the dismissal make three picks: the first confirmation leaves the explainer
  // in place, the second stores the choice, and the last start goes straight to the picker.
  test('the explainer holds the picker until it is confirmed for good', async () => {
    const { kelo, actions, state } = await startImports()
    actions.startImport()
    actions.dismissImportExplainer()
    expect(kelo.pickImportFile).not.toHaveBeenCalled()

    for (const dontShowAgain of [false, true]) {
      actions.startImport()
      expect(state().importExplainerOpen).toBe(true)
      actions.confirmImportExplainer(dontShowAgain)
    }
    actions.startImport()
    expect(state().importExplainerOpen).toBe(false)
    expect(kelo.pickImportFile).toHaveBeenCalledTimes(3)
  })

  test('a file attached to an event carries what the event knows', async () => {
    const { actions, state } = await startImports()
    const prefill = { title: 'T', startedAtMs: 1, durationMin: 30, linkEventRef, eventTitle: 'T' }
    actions.attachFileToEvent(prefill)
    await settle()
    expect(state().importDialog).toEqual({ path: '/call.mp3', name: 'call.mp3', prefill })
  })

  // The models matter only on the route of a medium. `notes.txt` is told apart by its ending and
  // gets its dialog, while `clip.mp4` is turned away before `importDialog` is set.
  test('without the models a medium starts their download, and a note goes on', async () => {
    const { kelo, store, state, drop } = await startImports()
    store.set({ modelStatus: { state: 'absent', progress: 0 } })
    drop('notes.txt')
    expect(state()).toMatchObject({
      noteImportDialog: { name: 'notes.txt' },
      modelAlertOpen: false,
    })
    drop('clip.mp4')
    expect(state()).toMatchObject({ importDialog: null, modelAlertOpen: true })
    expect(kelo.startModelDownload).toHaveBeenCalledOnce()
  })

  test('five running imports close it; a failed one makes room, and gives up its card', async () => {
    const { actions, state, importMedium, media, cards } = await startImports()
    // A to E take the five places, so the drop for F opens no dialog and F does not become a job.
    // Once A has failed, four are running and G gets in.
    for (const title of 'ABCDEF') importMedium(title)
    expect(state().importBusyAlert).toBe(true)

    actions.closeImportBusyAlert()
    await media.refuse(0, 'broken')
    importMedium('G')
    expect(state().importBusyAlert).toBe(false)
    expect(cards()).toEqual(['G asr', 'B asr', 'C asr', 'D asr', 'E asr'])
  })
})

describe('a medium', () => {
  test.each([
    [620, false],
    [1280, true],
  ])('that is dropped on the agent at %i px leaves it open: %s', async (width, staysOpen) => {
    vi.stubGlobal('innerWidth', width)
    const { store, state, importMedium } = await startImports()
    store.set({ agentOpen: true })
    importMedium('A')
    expect(state().agentOpen).toBe(staysOpen)
  })

  test('is listed by its date, and goes on to the split only if it was transcribed', async () => {
    const { kelo, importMedium, media, splits, cards, listed } = await startImports()
    importMedium('A', { participantCount: 3 })
    importMedium('B', { transcribe: false })

    // B is answered first, yet the list goes by date: 2030 before `recent`, 2020 after it. B was
    // not transcribed, so its card goes at once; A's card moves on to the split under the job id
    // of its import.
    await media.answer(1, aMeeting({ id: 'b', date: '2030-01-01' }))
    await media.answer(0, aMeeting({ id: 'a', date: '2020-01-01' }))
    expect(listed()).toEqual(['b', 'recent', 'a'])
    expect(cards()).toEqual(['A diarization'])
    expect(kelo.diarize.mock.calls).toEqual([['a', 3, kelo.importMedia.mock.calls[0]?.[0].jobId]])

    await splits.answer(0, aMeeting({ id: 'a' }))
    expect(cards()).toEqual([])
  })

  test.each([
    ['breaks off', { endedEarly: true }, /^Файл для записи «A» обрывается раньше конца/],
    ['cannot be copied', { hasAudio: false }, /^Запись «A» сохранена без аудио/],
  ])('that %s is kept, and the user hears of it', async (_, loss, message) => {
    // The meeting is inserted and its job finished first; the error card is a new one, added for
    // the loss and titled after the import, not the file.
    const { state, importMedium, media, cards, listed } = await startImports()
    importMedium('A', { transcribe: false })
    await media.answer(0, { ...aMeeting({ id: 'a' }), ...loss })

    expect(listed()).toContain('a')
    expect(cards()).toEqual(['A error'])
    expect(state().importJob?.message?.()).toMatch(message)
  })

  // The cancel marks A only. B finds no mark under its own job id and is listed as usual, while
  // A's meeting is deleted and causes no `meeting_imported` event.
  test('cancelled as it finishes is deleted again, and the next one is not', async () => {
    const { kelo, actions, importMedium, media, listed, events } = await startImports()
    importMedium('A')
    importMedium('B')
    actions.cancelImportJob()
    await media.answer(1, aMeeting({ id: 'b' }))
    await media.answer(0, aMeeting({ id: 'a' }))

    expect(kelo.deleteMeeting.mock.calls).toEqual([['a']])
    expect(listed()).toEqual(['recent', 'b'])
    expect(events().slice(1)).toEqual([['meeting_imported', { kind: 'audio' }]])
  })

  // The cancel message leaves no card. The first ffmpeg case needs a pattern that reads across
  // line breaks, since its cause stands in the second line. A full disk matches no file pattern,
  // so it gets the general text with the cause added.
  test.each([
    [WORKER_CANCELLED_MSG, undefined],
    ['В файле нет звуковой дорожки', 'В файле нет звуковой дорожки'],
    [
      'ffmpeg exited 1: [mp3 @ 0x55de96e17bc0] Failed to read frame size\n/call.mp3: Invalid argument\n',
      'Не удалось импортировать файл: он повреждён или не содержит звука',
    ],
    [
      "ENOENT: no such file or directory, stat '/call.mp3'",
      'Не удалось импортировать файл: его нет на прежнем месте',
    ],
    [
      'ffmpeg exited 255: No space left on device',
      'Не удалось импортировать файл: на диске нет места',
    ],
  ])('that fails with "%s" shows the card %j', async (failure, message) => {
    const { state, importMedium, media, cards } = await startImports()
    importMedium('A')
    await media.refuse(0, failure)
    expect(cards()).toEqual(message ? ['call.mp3 error'] : [])
    expect(state().importJob?.message?.()).toBe(message && `call.mp3 · ${message}`)
  })

  test('that has failed says so in the language chosen since', async () => {
    const { state, importMedium, media } = await startImports()
    importMedium('A')
    await media.refuse(0, 'Invalid data')
    await i18n.changeLanguage('en')
    // The language is shared by these tests, so it is set back even if the expectation fails.
    onTestFinished(async () => {
      await i18n.changeLanguage('ru')
    })
    expect(state().importJob?.message?.()).toBe('call.mp3 · Failed to import the file')
  })

  test('whose event is refused returns to its dialog, unless another is open', async () => {
    const { state, importMedium, media, cards } = await startImports()
    importMedium('A', { linkEventRef })
    importMedium('B', { linkEventRef })
    // No dialog is open, so A's card goes and its dialog returns with the entered options. B then
    // finds that dialog open and must not replace it, so it ends as an error card.
    await media.refuse(0, 'calendar_event_taken')
    await media.refuse(1, 'calendar_event_missing')

    expect(state().importDialog).toMatchObject({ retry: { title: 'A' }, retryReason: 'taken' })
    expect(cards()).toEqual(['call.mp3 error'])
    expect(state().importJob?.message?.()).toBe('call.mp3 · Событие больше не найдено в календаре')
  })
})

describe('a note', () => {
  const linked = { title: 'N', project: 'P', linkEventRef }

  test('waits its turn, also when it comes back refused, and opens once it is stored', async () => {
    const { actions, state, drop, notes, listed } = await startImports()
    drop('first.md')
    drop('second.md')
    actions.confirmNoteImport(linked)
    // `second.md` took the dialog when the first was confirmed, so the refused file goes behind
    // it.
    await notes.refuse(0, 'calendar_event_missing')
    expect(state().noteImportDialog?.name).toBe('second.md')

    // Sent without an event link, so its refusal becomes a card instead of a dialog; `first.md`
    // moves up meanwhile.
    actions.confirmNoteImport({ title: 'Big', project: 'P' })
    await notes.refuse(1, 'Файл документа слишком большой (более 2 МБ)')
    expect(state().importJob?.message?.()).toBe(
      'second.md · Файл документа слишком большой (более 2 МБ)',
    )
    expect(state().noteImportDialog).toMatchObject({ name: 'first.md', retryReason: 'missing' })

    actions.confirmNoteImport({ title: 'N', project: 'P' })
    // A note goes to the head of the list whatever its date: 2020 stands before `recent` here,
    // where a medium would be sorted below it.
    await notes.answer(2, aMeeting({ id: 'n', date: '2020-01-01' }))
    expect(listed()).toEqual(['n', 'recent'])
    expect(state()).toMatchObject({ route: 'meeting', selectedMeetingId: 'n' })
  })

  test('does not follow the user into another account', async () => {
    const { actions, state, drop, notes, listed } = await startImports()
    // After two confirmations `a` and `b` are under way, `c` is shown and `d` waits. The logout
    // empties the queue but leaves the dialog, so cancelling `c` finds nothing to follow.
    for (const name of 'abcd') drop(`${name}.md`)
    actions.confirmNoteImport(linked)
    actions.confirmNoteImport(linked)
    await actions.logout()
    await notes.answer(0, aMeeting({ id: 'n' }))
    await notes.refuse(1, 'calendar_event_missing')

    expect(listed()).toEqual(['recent'])
    expect(state().noteImportDialog?.name).toBe('c.md')
    actions.cancelNoteImport()
    expect(state().noteImportDialog).toBeNull()
  })
})
