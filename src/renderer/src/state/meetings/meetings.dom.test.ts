/*
 * Runs the started application against a fake bridge and checks what the list, the route, playback
 * and the tracked events show after edits of meetings and projects. Two meetings are listed, 'm1'
 * and 'm2', the second in the project 'Клиент'. Where order matters, `lateAnswers` holds the
 * replies of one bridge method, and the test releases or refuses them by the index of the call.
 * That lets a test change the state while a request is still on its way.
 */
import { expect, test } from 'vitest'
import { aMeeting } from '../../../../../test/support/builders.ts'
import { lateAnswers } from '../../../../../test/support/page/lateAnswers.ts'
import { settle, startApp } from '../../../../../test/support/page/startApp.tsx'
import { playback } from '../../playback/playback.ts'
import { readStoredDefaultProject } from '../preferences.ts'

const note = (id: string) => ({ id, text: id })
const other = aMeeting({ id: 'm2', project: 'Клиент' })
const withMeetings = () => startApp({ api: { listMeetings: async () => [aMeeting(), other] } })

// The first save of 'm1' is held, so its second save and the merge have to wait, while the edit of
// 'm2' is answered at once.
test('edits of a meeting go one by one, past a failed one, and hold up no other meeting', async () => {
  const { kelo, actions, state, events } = await withMeetings()
  const saves = lateAnswers(kelo.saveTranscript)
  kelo.mergeSpeakers.mockResolvedValue(aMeeting({ title: 'merged' }))
  kelo.editSegment.mockResolvedValue(other)

  const results = Promise.all([
    actions.saveTranscript('m1', []),
    actions.saveTranscript('m1', []),
    actions.mergeSpeakers('m1', 's2', 's1'),
  ])
  expect(await actions.editSegment('m2', 'g1', 'text')).toBe(true)
  expect(kelo.saveTranscript).toHaveBeenCalledOnce()

  await saves.answer(0, aMeeting({ title: 'saved' }))
  expect(state().meetings[0]?.title).toBe('saved')
  // The first answer has let only the second save go out; the merge still waits for that one.
  expect(kelo.mergeSpeakers).not.toHaveBeenCalled()
  await saves.refuse(1, 'too long')

  // A refused edit resolves with false instead of rejecting, and the merge behind it still runs.
  expect(await results).toEqual([true, false, true])
  expect(state().meetings[0]?.title).toBe('merged')
  // Three edits of 'm1' and one of 'm2' leave a single event here: the refused save tracks
  // nothing, and neither do the merge and the segment edit. The slice skips the first event, which
  // came before them.
  expect(events().slice(1)).toEqual([['transcript_edited']])
})

test('notes are read when their turn comes, and a note that was not stored fails the save', async () => {
  const { kelo, actions, state } = await withMeetings()
  const saves = lateAnswers(kelo.saveNotes)
  let draft = [note('a')]

  // Both expectations are attached before the answers come, so that neither rejection goes
  // unhandled.
  const first = expect(actions.saveNotes('m1', draft)).rejects.toThrow('too long')
  const second = expect(actions.saveNotes('m1', () => draft)).rejects.toThrow('notes_not_stored')
  await settle()
  // Changed while the second save is still queued. It was given a function, so it sends 'a' and
  // 'b'; an array would have fixed the notes at the call.
  draft = [note('a'), note('b')]
  await saves.refuse(0, 'too long')
  // The answer lacks 'b', which makes the save reject although the request itself succeeded.
  await saves.answer(1, aMeeting({ notes: [note('a')] }))

  await Promise.all([first, second])
  expect(kelo.saveNotes).toHaveBeenLastCalledWith({ meetingId: 'm1', notes: draft })
  // The answer is shown before it is checked, so the list holds what was stored, not the draft.
  expect(state().meetings[0]?.notes).toEqual([note('a')])
})

test('a change to the tags builds on the one before it, however quick it comes', async () => {
  const { kelo, actions } = await withMeetings()
  const saves = lateAnswers(kelo.setMeetingTags)
  // Both changes are made before the first is answered. The second gets its tags only after that
  // answer is in the list, so it sends 'a' and 'b' rather than 'b' alone.
  for (const tag of ['a', 'b']) actions.setMeetingTags('m1', (tags) => [...tags, tag])
  await settle()
  await saves.answer(0, aMeeting({ tags: ['a'] }))

  expect(kelo.setMeetingTags).toHaveBeenLastCalledWith({ meetingId: 'm1', tags: ['a', 'b'] })
})

test('a summary never brings back the notes that it was read with', async () => {
  const { kelo, actions, state, events } = await withMeetings()
  const generated = lateAnswers(kelo.generateSummary)
  const saved = lateAnswers(kelo.saveSummary)
  void actions.generateSummary('m1', 'standard', 'r1', true)
  void actions.saveSummary('m1', 'edited')
  // New notes arrive while both summary requests are out. Their answers carry the notes of an
  // earlier reading, and only the summary may be taken from them.
  actions.replaceMeeting(aMeeting({ notes: [note('new')] }))

  await generated.answer(0, aMeeting({ summaryMd: 'generated' }))
  await saved.answer(0, aMeeting({ summaryMd: 'edited' }))

  expect(state().meetings[0]).toMatchObject({ summaryMd: 'edited', notes: [note('new')] })
  // False although notes were asked for and are there by now: the value is taken before the
  // request, when the meeting had none. It is still the last event, since saving a summary tracks
  // nothing.
  expect(events().at(-1)).toEqual(['summary_generated', { result: 'ok', with_notes: false }])
  expect(kelo.refreshMe).toHaveBeenCalledOnce()
})

test('deleting the open meeting stops it and leaves it, and a late edit cannot bring it back', async () => {
  const { kelo, actions, state } = await withMeetings()
  const tagged = lateAnswers(kelo.setMeetingTags)
  actions.openMeeting('m1')
  actions.setMeetingTags('m1', () => ['late'])
  playback.play('m1')

  // Only the first deletion fails. It must leave the route and playback untouched; the second one
  // goes through.
  kelo.deleteMeeting.mockRejectedValueOnce(new Error('the folder is in use'))
  await expect(actions.deleteMeeting('m1')).rejects.toThrow('in use')
  expect([state().route, playback.getSnapshot().meetingId]).toEqual(['meeting', 'm1'])

  await actions.deleteMeeting('m1')
  // The tag change was sent before the deletion. Its answer finds no entry with that id to
  // replace, so the list keeps only the other meeting.
  await tagged.answer(0, aMeeting())
  expect(state()).toMatchObject({ route: 'library', selectedMeetingId: null, meetings: [other] })
  expect(playback.getSnapshot().status).toBe('idle')
})

test('the filter and the default project follow a project through its renaming and deletion', async () => {
  const { kelo, actions, state } = await withMeetings()
  // The default project is looked at twice, in the state and in storage, since a rename has to
  // reach both.
  const pointers = () => [state().projectFilter, state().defaultProject, readStoredDefaultProject()]
  kelo.createProject.mockResolvedValue(['Архив', 'Клиент'])
  actions.addProject(' Архив ')
  await settle()
  expect(state().projectNames).toEqual(['Без проекта', 'Клиент', 'Архив'])
  // As it is pasted from a Mac's file name.
  await actions.addProject('Найм'.normalize('NFD'))
  expect(state().projectFilter).toBe('Найм'.normalize())

  actions.setDefaultProject('Клиент')
  actions.openProject('Клиент')
  kelo.renameProject.mockResolvedValue(['Партнёр'])
  await actions.renameProject('Клиент', 'Партнёр')
  expect(pointers()).toEqual(['Партнёр', 'Партнёр', 'Партнёр'])

  actions.openMeeting('m2')
  playback.play('m2')
  await settle()
  kelo.deleteProject.mockResolvedValue([])
  kelo.listMeetings.mockResolvedValue([])
  await actions.deleteProject('Партнёр')
  // With no successor the filter is cleared, while the default falls back to the name that stands
  // for no project.
  expect(pointers()).toEqual([null, 'Без проекта', 'Без проекта'])
  expect(state()).toMatchObject({ route: 'library', projectNames: ['Без проекта'] })
  expect(playback.getSnapshot().status).toBe('idle')
})

test("a project's deletion that is refused midway takes what it has deleted off the list", async () => {
  const { kelo, actions, state } = await withMeetings()
  actions.openMeeting('m2')
  kelo.deleteProject.mockRejectedValue(new Error('disk full'))
  await expect(actions.deleteProject('Клиент')).rejects.toThrow('disk full')
  // Nothing was deleted yet: the bridge still lists both meetings, so the open one stays.
  expect(state()).toMatchObject({ route: 'meeting', meetings: [{ id: 'm1' }, { id: 'm2' }] })

  // Now 'm2' is missing from the stored meetings. It leaves the list although the deletion is
  // refused again, and its screen closes.
  kelo.listMeetings.mockResolvedValue([aMeeting()])
  await expect(actions.deleteProject('Клиент')).rejects.toThrow('disk full')
  expect(state()).toMatchObject({ route: 'library', meetings: [{ id: 'm1' }] })
})

test('a running recording does not bring back a project that was renamed or deleted', async () => {
  const { kelo, actions, state, store } = await withMeetings()
  // A paused recording counts as running, so it follows its project.
  store.set({ recording: { ...state().recording, phase: 'paused', project: 'Клиент' } })

  kelo.renameProject.mockRejectedValueOnce(new Error('PROJECT_EXISTS'))
  const refused = expect(actions.renameProject('Клиент', 'Архив')).rejects.toThrow()
  // It may stop while the folders are still moving.
  expect(state().recording.project).toBe('Архив')
  await refused
  expect(state().recording.project).toBe('Клиент')

  kelo.renameProject.mockResolvedValue(['Партнёр'])
  await actions.renameProject('Клиент', 'Партнёр')
  expect(state().recording.project).toBe('Партнёр')

  kelo.deleteProject.mockResolvedValue([])
  await actions.deleteProject('Партнёр')
  expect(state().recording.project).toBe('Без проекта')
})
