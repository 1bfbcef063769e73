/*
 * Renders the meeting screen in an app with a fake API and drives it as a user would, by button,
 * tab and menu names. `show` seeds the meetings and selects the first one. Many tests then switch
 * between two meetings, since the screen must keep drafts, choices and failures with the meeting
 * they belong to. Where the order of answers matters, `lateAnswers` holds the API's replies until
 * the test releases them by index.
 */
import type { ListedMeeting, Meeting } from '@kelo/shared-types'
import { act, fireEvent, screen, within } from '@testing-library/react'
import type { Editor } from '@tiptap/core'
import { describe, expect, test, vi } from 'vitest'
import {
  aMeeting,
  anAccount,
  aSegment,
  aSpeaker,
  someSettings,
} from '../../../../../test/support/builders.ts'
import { press } from '../../../../../test/support/page/controls.ts'
import { pageAudio } from '../../../../../test/support/page/fakePage.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { type AppSetup, renderWithApp, settle } from '../../../../../test/support/page/startApp.tsx'
import { DEMO_MEETING_ID } from '../../../../shared/demo/demoMeeting.ts'
import { speech } from '../../lib/speech.ts'
import { playback } from '../../playback/playback.ts'
import { MeetingDetail } from './MeetingDetail.tsx'

/** Unsaved edits are kept by meeting for the whole run, so each test has meetings of its own. */
const aDialogue = (overrides: Partial<Meeting> = {}) =>
  aMeeting({
    id: crypto.randomUUID(),
    speakers: [1, 2, 3].map((n) => aSpeaker({ id: `s${n}`, name: `Спикер ${n}` })),
    segments: [
      aSegment({ id: 'g1', tc: '00:10', text: 'Привет' }),
      aSegment({ id: 'g2', tc: '01:00', text: 'Да', speakerId: 's2' }),
    ],
    ...overrides,
  })

/**
 * Opens the first meeting on its transcript, with audio present. What a test passes in `api` or
 * `state` is spread last and so wins over these defaults.
 */
function show(meetings: ListedMeeting[], { api, state }: AppSetup = {}) {
  return renderWithApp(<MeetingDetail />, {
    api: { listMeetings: async () => meetings, hasMeetingAudio: async () => true, ...api },
    state: {
      route: 'meeting',
      selectedMeetingId: meetings[0]?.id,
      meetingTab: 'transcript',
      ...state,
    },
  })
}

/**
 * Gives null when there is no such button, so it serves to check absence as well as state.
 */
const button = (name: string) => screen.queryByRole<HTMLButtonElement>('button', { name })
const refuse = () => Promise.reject(new Error('refused'))
const signedIn = {
  getAuth: async () => anAccount(),
  listTemplates: async () =>
    ['Стандарт', 'Ретро', 'Продажа'].map((name) => {
      // The name doubles as the id, which is why a test below can expect "Ретро" as a
      // `templateId`.
      return { id: name, name, desc: '', structure: '', builtin: true }
    }),
}

test('a document has two tabs, and leaves one that it lacks', async () => {
  // Asks for the audio tab, which a note does not have; the screen must move to the transcript and
  // store that choice.
  const { state } = await show([aDialogue({ kind: 'note' })], { state: { meetingTab: 'audio' } })
  const tabs = screen.getAllByRole('tab').map((tab) => [tab.textContent, tab.dataset.coach])
  expect(tabs).toEqual([
    ['Саммари', 'tab-summary'],
    ['Текст', 'tab-transcript'],
  ])
  expect(state().meetingTab).toBe('transcript')
  expect(screen.queryByText(/участник/)).toBeNull()
})

test('the choice of plain text holds for its own meeting only', async () => {
  const [a, b] = [aDialogue(), aDialogue()]
  const { actions } = await show([a, b])
  await press('Сплошной текст')
  // The second meeting still shows its two speaker names, so the choice did not spread. Going back
  // to the first then shows that it was kept.
  act(() => actions.openMeeting(b.id))
  expect(screen.getAllByLabelText('имя спикера')).toHaveLength(2)
  act(() => actions.openMeeting(a.id))
  expect(screen.queryByLabelText('имя спикера')).toBeNull()
})

test('a citation marks its turn without playing, and is never left pending', async () => {
  // Replaces the scrolling method with a spy, so that the test can count the calls.
  const scrolled = vi.fn()
  Element.prototype.scrollIntoView = scrolled
  // Every media query gets the answer "no match", on an object that still accepts listeners.
  vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: false }))
  const [a, b] = [aDialogue(), aDialogue({ transcriptStatus: 'none', segments: [] })]
  const { actions, state } = await show([b, a])

  // The turns start at 10 and 60 seconds, so second 90 falls in the later one, "Да".
  act(() => actions.openMeeting(a.id, 90))
  expect(document.querySelector('.seek-target')?.textContent).toContain('Да')
  // The mark is also spoken for screen readers, with the time and speaker before the text.
  expect(speech.get().sentences.at(-1)?.text).toMatch(/^\[\d\d:\d\d\] .+: Да/)
  expect(scrolled).toHaveBeenCalledOnce()
  // No meeting was loaded into the player, so the citation did not start the audio.
  expect(playback.getSnapshot().meetingId).toBeNull()

  // This meeting has no turn to mark, yet the seek must be cleared, or it would wait for some
  // later transcript.
  act(() => actions.openMeeting(b.id, 90))
  expect(state().pendingSeekSeconds).toBeNull()
})

test('a citation waits for the transcript that its turn comes with', async () => {
  const whole = aDialogue()
  // Undefined segments stand for a transcript that has not been fetched. Starting in the library
  // leaves the fetch to the opening of the meeting.
  const { kelo, actions, state } = await show([{ ...whole, segments: undefined }], {
    state: { route: 'library', selectedMeetingId: null },
  })
  // Must be in place before the meeting opens, so that the request made then is the one held as
  // number 0.
  const transcripts = lateAnswers(kelo.getTranscript)
  act(() => actions.openMeeting(whole.id, 90))
  // There is no editor yet, and so no turn that the citation could mark.
  expect(screen.queryByRole('textbox')).toBeNull()

  await transcripts.answer(0, whole)
  expect(document.querySelector('.seek-target')?.textContent).toContain('Да')
  expect(state().pendingSeekSeconds).toBeNull()
})

test('a failed delete can be tried again, and a failed rename shows the old title', async () => {
  const { kelo } = await show([aDialogue()], {
    api: { deleteMeeting: refuse, renameMeeting: refuse },
  })
  await press('действия с записью')
  await press('Удалить запись', 'menuitem')
  await press('Удалить')
  // After the refusal the dialog is still open and its button can be pressed again.
  expect(button('Удалить')?.disabled).toBe(false)
  await press('Отмена')

  await press('действия с записью')
  await press('Переименовать запись', 'menuitem')
  fireEvent.change(screen.getByLabelText('название записи'), { target: { value: ' Ретро ' } })
  fireEvent.keyDown(screen.getByLabelText('название записи'), { key: 'Enter' })
  await settle()
  // The title goes out trimmed, and the heading below still shows the old one because the API
  // refused.
  expect(kelo.renameMeeting.mock.calls).toMatchObject([[{ title: 'Ретро' }]])
  expect(screen.getByRole('heading', { level: 1 }).textContent).toBe('Планёрка')
})

describe('the transcript', () => {
  // These pieces describe work on meeting "m1", while `otherJob` occupies the import slot for a
  // different meeting.
  const job = { title: '', meetingId: 'm1' }
  const otherJob = { title: '', meetingId: 'other', phase: 'asr' } as const
  const deferred = { ...job, source: 'transcribeDeferred' } as const
  // Progress for a meeting tells a split that the app is following from a bare "running" status.
  const tracked = { diarizationProgress: { m1: 0.4 } }

  // Each case pairs a meeting's statuses with the state of the jobs and models, and names the text
  // that must appear. The two cases of a running split differ in their state alone: without a job
  // the screen offers to cancel, with one it reports the work.
  test.each<[string, Partial<Meeting>, AppSetup['state']]>([
    ['Расшифровать', { transcriptStatus: 'none' }, {}],
    [
      'В очереди',
      { transcriptStatus: 'running' },
      { importJob: otherJob, queuedRecordingJobs: [{ ...deferred, phase: 'asr' }] },
    ],
    [
      'сбой',
      { transcriptStatus: 'error' },
      { importJob: { ...deferred, phase: 'error', message: () => 'сбой' } },
    ],
    [
      'Модели распознавания скачиваются',
      { diarizationStatus: 'none' },
      { modelStatus: { state: 'downloading', progress: 0 } },
    ],
    ['Отменить разбиение по спикерам', { diarizationStatus: 'running' }, {}],
    [
      'Разбиваем по спикерам…',
      { diarizationStatus: 'running' },
      { ...tracked, importJob: { ...job, phase: 'diarization' } },
    ],
  ])('says "%s" for %j', async (text, meeting, state) => {
    await show([aMeeting(meeting)], { state })
    expect(screen.getByText(text)).toBeDefined()
    // In none of these states may the user start a split.
    expect(button('Разбить по спикерам')).toBeNull()
  })

  test('can be read but not edited during a split that the user asked for', async () => {
    const meeting = aDialogue({ diarizationStatus: 'none' })
    // This promise never settles, so the split stays under way for the rest of the test.
    const { actions } = await show([meeting], {
      api: { diarize: () => new Promise(() => {}) },
    })
    expect(screen.getByText(/правки в нём не сохранятся/)).toBeDefined()
    await press('Разбить по спикерам')
    // The answer to the save that the press itself set off.
    act(() => actions.replaceMeeting(meeting))
    // The meeting just put back still has the status "none", so the screen must know of the split
    // from elsewhere and keep the button away.
    expect(button('Разбить по спикерам')).toBeNull()
    expect(screen.getByRole('textbox').getAttribute('contenteditable')).toBe('false')
    expect(button('Отменить разбиение по спикерам')).toBeNull()
  })

  test('that a split replaces under the caret does not come back in its place', async () => {
    const meeting = aDialogue({ diarizationStatus: 'none' })
    const { actions, kelo } = await show([meeting])
    // Tiptap leaves the editor on its element.
    const field = screen.getByRole<HTMLElement & { editor: Editor }>('textbox')
    // Position 1 is the start of the text in the first paragraph. The focus matters, as an editor
    // in use is the one most likely to hold on to its own content.
    act(() => {
      field.focus()
      field.editor.commands.insertContentAt(1, 'Устарело. ')
    })

    // Replaces the meeting before the typed words were saved. They must vanish from the screen,
    // and no save may send them over the result of the split.
    await act(async () => actions.replaceMeeting({ ...meeting, diarizationStatus: 'done' }))
    expect(screen.queryByText(/Устарело/)).toBeNull()
    expect(kelo.saveTranscript).not.toHaveBeenCalled()
  })

  test('keeps the number of participants through another tab and a failed split', async () => {
    const [a, b] = [
      aDialogue({ diarizationStatus: 'none' }),
      aDialogue({ diarizationStatus: 'none' }),
    ]
    const { actions, kelo } = await show([a, b], { api: { diarize: refuse } })
    // One press takes the number from unset to 1.
    await press('плюс')
    await press('Аудио', 'tab')
    await press('Транскрипт', 'tab')
    await press('Разбить по спикерам')
    await press('Разбить по спикерам')
    await act(async () => actions.openMeeting(b.id))
    await press('Разбить по спикерам')
    // Both tries on the first meeting send 1, so neither the tab change nor the failure lost it.
    // The second meeting sends null, its own unset number.
    expect(kelo.diarize.mock.calls.map(([, count]) => count)).toEqual([1, 1, null])
  })

  test('that cannot be saved gets no new speaker and no merge', async () => {
    const meeting = aDialogue()
    // Gives the third speaker one turn, so that all three take part at first.
    meeting.segments.push(aSegment({ id: 'g3', speakerId: 's3' }))
    const { kelo } = await show([meeting], { api: { saveTranscript: refuse } })
    // Hands that turn to the first speaker. The third is left without any, and the count drops to
    // 2 although the save is refused.
    await press(/^Спикер 3, /)
    await press('Спикер 1', 'menuitemradio')
    expect(screen.getByText('Транскрипт · 2 участника')).toBeDefined()

    // From here on an unsaved edit is pending. Creating or merging speakers needs it saved first,
    // so each must stop with an alert before its own API call.
    await press(/^Спикер 2, /)
    await press('Новый спикер', 'menuitem')
    expect(screen.getByRole('alert', { name: 'Не удалось добавить спикера' })).toBeDefined()

    await press('Действия со спикером Спикер 2')
    await press('Объединить с…', 'menuitem')
    await press('Спикер 1', 'menuitem')
    await press('Объединить')
    expect(screen.getByRole('alert', { name: 'Не удалось объединить спикеров' })).toBeDefined()
    expect(kelo.createSpeaker).not.toHaveBeenCalled()
    expect(kelo.mergeSpeakers).not.toHaveBeenCalled()
  })
})

test('a summary waits for the text, and is counted as viewed once', async () => {
  const [a, b] = [
    aDialogue({ summaryGenerated: true, summaryMd: 'Итоги' }),
    aDialogue({ transcriptStatus: 'none' }),
  ]
  const { store, events } = await show([a, b], {
    api: signedIn,
    state: { meetingTab: 'summary' },
  })
  // Sets the selection in the store directly, which leaves the summary tab in place.
  act(() => store.set({ selectedMeetingId: b.id }))
  expect(button('Сгенерировать')?.disabled).toBe(true)
  expect(button('Расшифровать')).not.toBeNull()

  act(() => store.set({ selectedMeetingId: a.id }))
  // The first meeting's summary has now been on screen twice, but just one event was sent.
  expect(events().filter(([name]) => name === 'summary_viewed')).toHaveLength(1)
})

test('the question before a new summary stays across tabs, but not across meetings', async () => {
  const [a, b] = [aDialogue({ summaryGenerated: true, summaryMd: 'Итоги' }), aDialogue()]
  const { actions } = await show([a, b], { api: signedIn, state: { meetingTab: 'summary' } })
  await press('Пересоздать саммари')
  act(() => actions.setMeetingTab('transcript'))
  // The dialog belongs to the meeting and not to the summary tab, so it outlives the change of
  // tab.
  expect(screen.getByRole('dialog', { name: 'Пересоздать саммари?' })).toBeDefined()

  // Goes to the other meeting and back; the question must not reappear on return.
  for (const { id } of [b, a]) {
    await act(async () => actions.openMeeting(id))
    expect(screen.queryByRole('dialog')).toBeNull()
  }
})

test('an edit that was on its way as a new summary came does not replace it', async () => {
  const meeting = aDialogue({ summaryGenerated: true, summaryMd: 'Итоги' })
  // With the consent recorded, the presses below lead straight to `generateSummary`.
  const getSettings = async () => someSettings({ cloudConsentAt: '2026-01-01' })
  const { kelo } = await show([meeting], {
    api: { ...signedIn, getSettings },
    state: { meetingTab: 'summary' },
  })
  // Holds both kinds of answer, so that the test can let the summary overtake the save.
  const [generated, saved] = [lateAnswers(kelo.generateSummary), lateAnswers(kelo.saveSummary)]
  await press('Пересоздать саммари')
  const dialog = within(screen.getByRole('dialog'))
  fireEvent.click(dialog.getByRole('button', { name: 'Пересоздать саммари' }))
  await settle()
  const field = screen.getByRole<HTMLElement & { editor: Editor }>('textbox')
  // This edit is made to the old summary while the new one is still being generated.
  act(() => {
    field.editor.commands.insertContentAt(1, 'Старые ')
  })
  // The new summary arrives first, then the answer to the save of the old text. That save has put
  // the old text into storage, so a second one must follow with the new text, and
  // `saved.answer(1)` replies to it.
  await generated.answer(0, { ...meeting, summaryMd: 'Новое' })
  await saved.answer(0, { ...meeting, summaryMd: 'Старые Итоги' })
  await saved.answer(1, { ...meeting, summaryMd: 'Новое' })

  expect(kelo.saveSummary).toHaveBeenLastCalledWith({ meetingId: meeting.id, summaryMd: 'Новое' })
  expect(screen.getByRole('textbox').textContent).toBe('Новое')
})

test('a failed summary can be tried again on a later visit, but not by the next account', async () => {
  const notes = [{ id: 'n', text: 'Личное' }]
  // Both meetings have notes, so the switch for including them is there to be turned off.
  const [a, b] = [aDialogue({ notes }), aDialogue({ notes })]
  const getSettings = async () => someSettings({ cloudConsentAt: '2026-01-01' })
  const { actions, store, kelo } = await show([a, b], {
    api: { ...signedIn, getSettings, generateSummary: refuse },
    state: { meetingTab: 'summary' },
  })
  await press('Учесть мои заметки', 'switch')
  await press('Сгенерировать')
  // Leaves the failed meeting and returns, which must keep both the failure and the switch as they
  // were.
  for (const { id } of [b, a]) await act(async () => actions.openMeeting(id))
  await press('Саммари', 'tab')
  await press('Попробовать снова')
  expect(kelo.generateSummary).toHaveBeenCalledTimes(2)
  expect(kelo.generateSummary).toHaveBeenLastCalledWith(
    expect.objectContaining({ meetingId: a.id, includeNotes: false }),
  )

  // A new session epoch stands for another account. The plain button is back in place of the
  // retry, so the earlier failure is gone.
  act(() => store.set({ sessionEpoch: 1 }))
  expect(button('Сгенерировать')).not.toBeNull()
})

test('a failed summary is tried again with its own template, which other meetings do not take', async () => {
  const [a, b] = [aDialogue(), aDialogue()]
  const getSettings = async () => someSettings({ cloudConsentAt: '2026-01-01' })
  const { store } = await show([a, b], {
    api: { ...signedIn, getSettings, generateSummary: refuse },
    state: { meetingTab: 'summary' },
  })
  const open = ({ id }: Meeting) => act(() => store.set({ selectedMeetingId: id }))
  // The template in use is the one whose button is pressed.
  const chosen = () => screen.getByRole('button', { pressed: true }).textContent

  await press('Сгенерировать')
  await open(b)
  await press('Ретро')
  await open(a)
  // The first meeting failed with the standard template and keeps it, although another was picked
  // on the second meeting in between.
  expect(chosen()).toBe('Стандарт')
  await open(b)
  expect(chosen()).toBe('Ретро')

  await open(a)
  // Picks a new template after the failure; the last check shows that it replaces the one that
  // failed.
  await press('Продажа')
  await open(b)
  await open(a)
  expect(chosen()).toBe('Продажа')
})

test('another try includes a note that was written after the first one failed, unless it is left out', async () => {
  const [a, b] = [aDialogue(), aDialogue()]
  const getSettings = async () => someSettings({ cloudConsentAt: '2026-01-01' })
  const { actions, store, kelo } = await show([a, b], {
    api: { ...signedIn, getSettings, generateSummary: refuse },
    state: { meetingTab: 'summary' },
  })
  await press('Сгенерировать')
  for (const { id } of [b, a]) await act(() => store.set({ selectedMeetingId: id }))
  // The note is added after the failure, to a meeting that had none when the first request went
  // out.
  act(() => actions.replaceMeeting({ ...a, notes: [{ id: 'n', text: 'Срок' }] }))
  await press('Попробовать снова')
  // Turns the notes off again. This is an explicit choice, so the visit to the other meeting must
  // not undo it.
  await press(/Учесть/, 'switch')
  for (const { id } of [b, a]) await act(() => store.set({ selectedMeetingId: id }))
  await press('Попробовать снова')
  const sent = kelo.generateSummary.mock.calls.map(([{ includeNotes }]) => includeNotes)
  // The first request had no notes to include, the second takes up the new one by itself, and the
  // third respects the switch.
  expect(sent).toEqual([false, true, false])
})

test('what is chosen while a summary is being made counts for another try, also on a later visit', async () => {
  const [a, b] = [aDialogue({ notes: [{ id: 'n', text: 'Срок' }] }), aDialogue()]
  const getSettings = async () => someSettings({ cloudConsentAt: '2026-01-01' })
  const { store, kelo } = await show([a, b], {
    api: { ...signedIn, getSettings },
    state: { meetingTab: 'summary' },
  })
  const generated = lateAnswers(kelo.generateSummary)
  await press('Сгенерировать')
  // Both choices are made while request 0 is pending, so they cannot affect it and count for the
  // next one.
  await press('Ретро')
  await press(/Учесть/, 'switch')
  await generated.refuse(0, 'refused')
  for (const { id } of [b, a]) await act(() => store.set({ selectedMeetingId: id }))
  await press('Попробовать снова')
  expect(kelo.generateSummary).toHaveBeenLastCalledWith(
    expect.objectContaining({ templateId: 'Ретро', includeNotes: false }),
  )
})

test('asking for a new summary asks again for templates that did not come', async () => {
  // Just the first request for templates fails; later ones fall through to the list of `signedIn`.
  const listTemplates = vi.fn(signedIn.listTemplates).mockRejectedValueOnce(new Error('offline'))
  await show([aDialogue({ summaryGenerated: true, summaryMd: 'Итоги' })], {
    api: { ...signedIn, listTemplates },
    state: { meetingTab: 'summary' },
  })
  await press('Пересоздать саммари')
  const dialog = within(screen.getByRole('dialog'))
  const confirm = dialog.getByRole<HTMLButtonElement>('button', { name: 'Пересоздать саммари' })
  // The button can be pressed, so opening the dialog has fetched the templates that were missing.
  expect(confirm.disabled).toBe(false)
})

describe('the audio card', () => {
  const onAudio = { meetingTab: 'audio' } as const

  test('is blocked by a recording, except on the demo', async () => {
    const { actions } = await show([aDialogue(), aDialogue({ id: DEMO_MEETING_ID })], {
      state: onAudio,
    })
    // Blocks playback as a running recording does.
    act(() => playback.setCaptureBlocked(true))
    expect(button('играть')?.disabled).toBe(true)
    // An ordinary meeting's play button must not carry the guide's mark, or the guide could point
    // at the wrong one.
    expect(button('играть')?.dataset).toEqual(expect.not.objectContaining({ coach: 'demo-play' }))

    // The block is still on; the demo is exempt from it.
    await act(async () => actions.openMeeting(DEMO_MEETING_ID))
    expect(button('играть')?.disabled).toBe(false)
    expect(button('играть')?.dataset.coach).toBe('demo-play')
  })

  test('shows whole seconds, and hours from the first one', async () => {
    await show([aDialogue()], { api: { meetingAudioDuration: async () => 3725 }, state: onAudio })
    await press('играть')
    // 59.9 seconds are cut to 0:59, not rounded up to 1:00. The length of 3725 seconds is 1 hour,
    // 2 minutes and 5 seconds, and the two times are read as one string without a gap.
    act(() => pageAudio.emit('timeupdate', { currentTime: 59.9 }))
    expect(document.querySelector('.scrubber-times')?.textContent).toBe('0:591:02:05')
  })

  test('shows a failed download, and offers no delete for audio that is all there is', async () => {
    // Without a transcript the audio is the recording's whole content, hence no delete button.
    await show([aDialogue({ transcriptStatus: 'none' })], {
      api: { saveMeetingAudio: refuse },
      state: onAudio,
    })
    await press('Скачать аудио')
    expect(button('Ошибка')).not.toBeNull()
    expect(button('удалить аудио')).toBeNull()
  })

  test('of the next meeting is untouched by a deletion that ends late', async () => {
    const [a, b] = [aDialogue(), aDialogue()]
    // Lets the test finish the deletion by hand, after the user has moved on.
    const deletion = Promise.withResolvers<boolean>()
    const { store } = await show([a, b], {
      api: { deleteMeetingAudio: () => deletion.promise },
      state: onAudio,
    })
    await press('удалить аудио')
    await press('Удалить')
    await act(async () => store.set({ selectedMeetingId: b.id }))
    // The deletion succeeds while the second meeting is on screen. Its player must stay usable, as
    // the result belongs to the first.
    await act(async () => deletion.resolve(true))
    expect(button('играть')?.disabled).toBe(false)
  })

  test('drops a seek when there is no audio, whose notes and text then offer nothing of it', async () => {
    const meeting = aDialogue({
      diarizationStatus: 'none',
      notes: [{ id: 'n', text: 'срок', atSec: 5 }],
    })
    // A seek with playback is already pending when the screen learns that there is no audio. It
    // must be dropped without loading the player.
    const { state } = await show([meeting], {
      api: { hasMeetingAudio: async () => false },
      state: { ...onAudio, pendingSeekSeconds: 5, pendingSeekPlay: true },
    })
    expect(screen.getByText('Аудио этой встречи недоступно')).toBeDefined()
    expect([state().pendingSeekSeconds, playback.getSnapshot().meetingId]).toEqual([null, null])

    await press('Заметки', 'tab')
    // The note's time is still shown, but as plain text instead of a button that would seek.
    expect(screen.getByText('Время заметки 00:05').closest('button')).toBeNull()
    await press('Транскрипт', 'tab')
    // A split works on the audio, so an undiarized transcript offers none here.
    expect(button('Разбить по спикерам')).toBeNull()
  })
})
