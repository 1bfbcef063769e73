/*
 * Runs the meeting store on temporary folders with a real index database, and checks that the
 * records it returns, the results of its searches and the files on disk agree. Edits return before
 * their files are written, so flush() has to be awaited before a file can be relied on. Failures
 * are staged by making a single fs.promises call misbehave, or by putting a file or a link where a
 * folder belongs. Opening a second store on the same dbDir plays the next start of the program.
 */
import fs from 'node:fs'
import path from 'node:path'
import { inspect } from 'node:util'
import { expect, test, vi } from 'vitest'
import { audioSource, listTree, openTestStore } from '../../../test/support/archive/testStores.ts'
import { aMeeting, aSegment } from '../../../test/support/builders.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { renderMeetingMd } from '../../main/store/files/markdown.ts'
import { projectFolder } from '../../main/store/files/paths.ts'
import type { RealMeetingStore } from './realMeetingStore.ts'

const ADDED = { title: 'Синк', project: 'Релиз', tags: ['q3'], text: 'бюджет', hasAudio: false }

const read = (...names: string[]) => fs.readFileSync(path.join(...names), 'utf8')

/**
 * Compares every view of meeting m1 with one expected state. It flushes first, since the files lag
 * behind the index.
 */
async function expectInAgreement(store: RealMeetingStore, expected: typeof ADDED) {
  const { title, project, tags, text, hasAudio } = expected
  await store.flush()
  const meeting = store.get('m1') ?? expect.unreachable()
  expect(meeting).toMatchObject({ title, project, tags, hasAudio, segments: [{ text }] })

  // Both projects are searched each time, so a meeting that moved must also have vanished from the
  // results of the project it left.
  for (const searched of ['Релиз', 'Архив']) {
    const request = { query: text, project: searched, tags }
    const hits = searched === project ? [{ meetingId: 'm1', title, fragments: [{ text }] }] : []
    expect(store.search(request)).toMatchObject(hits)
    expect(await store.searchForAgent(request)).toMatchObject(hits)
  }

  const folder = store.meetingDir(meeting)
  const projectDir = projectFolder(store.baseDir(), project)
  expect(path.dirname(folder)).toBe(path.join(projectDir, '2026-09'))
  expect(read(folder, 'meeting.md')).toBe(renderMeetingMd(meeting))
  // The raw transcript is checked against the first text, not the current one: editing a segment
  // must leave it alone.
  expect(read(folder, 'transcript.raw.md')).toContain(ADDED.text)
  expect(store.audioPath('m1')).toBe(hasAudio ? path.join(folder, 'audio.wav') : null)
  expect(read(projectDir, 'index.md')).toBe(`# ${project}

Индекс встреч проекта. Обновляется автоматически.

| Дата | Время | Встреча | Участники | Теги |
|------|-------|---------|-----------|------|
| 2026-09-22 | 10:00–10:30 | ${title} | s1 | ${tags.join(', ')} |`)
}

test('the record, both searches and the files agree at every step, also after reopening', async () => {
  const dbDir = tempDir()
  let store = openTestStore({ dbDir })
  let expected = ADDED
  // Checks each change twice, before and after reopening. The second pass catches a change that
  // lived only in memory or in a queue that close() did not drain.
  async function step(change: Partial<typeof ADDED>, act: () => unknown) {
    await act()
    expected = { ...expected, ...change }
    await expectInAgreement(store, expected)
    await store.close()
    store = openTestStore({ dbDir })
    await expectInAgreement(store, expected)
  }

  await step({}, () =>
    store.add(aMeeting({ ...ADDED, segments: [aSegment({ text: ADDED.text })] })),
  )
  await step({ hasAudio: true }, () => store.attachAudio('m1', audioSource()))
  // The 9000-character draft is replaced before anything is flushed. Only the second text may
  // remain in the record, the search and meeting.md.
  await step({ text: 'сроки' }, () => {
    store.editSegment('m1', 'g1', 'черновик '.repeat(1000))
    store.editSegment('m1', 'g1', 'сроки')
  })
  await step({ title: 'Итоги' }, () => store.renameMeeting('m1', 'Итоги'))
  // " баг" equals "Баг" once trimmed and compared without case, so it is dropped and the first
  // spelling stays.
  await step({ tags: ['Баг', 'q4'] }, () => store.setTags('m1', ['Баг', ' баг', 'q4']))
  await step({ project: 'Архив' }, () => store.setProject('m1', 'Архив'))
  // The page of the project that was left remains on disk, but has to be rewritten without the
  // meeting.
  expect(read(store.baseDir(), 'релиз/index.md')).not.toContain('Итоги')

  // The empty name stands for the meetings folder itself, which must be as private as what is in
  // it.
  for (const entry of ['', ...fs.readdirSync(store.baseDir(), { recursive: true })]) {
    const stats = fs.statSync(path.join(store.baseDir(), String(entry)))
    expect(stats.mode & 0o777, String(entry)).toBe(stats.isDirectory() ? 0o700 : 0o600)
  }
  await step({ hasAudio: false }, () => store.deleteMeetingAudio('m1'))

  // Leaves a file write in the queue when the deletion starts. That write must not bring the
  // meeting's folder back.
  store.setSummary('m1', 'Ещё в очереди на запись')
  await store.deleteMeeting('m1')
  await store.flush()
  expect(store.list()).toEqual([])
  expect(store.search({ query: 'сроки', project: 'Архив' })).toEqual([])
  expect(listTree(path.join(store.baseDir(), 'архив'))).toEqual(['2026-09/', 'index.md'])
  expect(read(store.baseDir(), 'архив/index.md')).not.toContain('Итоги')
})

test('a linked folder is worked in, but no page there is touched that Kelo did not write', async () => {
  const store = openTestStore()
  const [linked, notes] = [tempDir(), tempDir()]
  // The link type matters on Windows only, where a junction needs no special rights.
  const link = (target: string, name: string) =>
    fs.symlinkSync(target, path.join(store.baseDir(), name), 'junction')
  for (const name of ['index.md', 'meeting.md']) fs.writeFileSync(path.join(notes, name), 'Моё')
  link(linked, 'диск')
  link(notes, 'заметки')

  const folder = store.meetingDir(store.add(aMeeting({ project: 'Диск' })))
  store.add(aMeeting({ id: 'm2', project: 'Заметки' }))
  store.renameMeeting('m1', 'Итоги')
  await store.flush()
  expect(read(linked, 'index.md')).toContain('Итоги')
  // Swaps the meeting's folder for a link to the user's notes. The next rename would write
  // meeting.md through that link and overwrite a page that is not Kelo's.
  fs.rmSync(folder, { recursive: true })
  fs.symlinkSync(notes, folder, 'junction')
  store.renameMeeting('m1', 'Планы')
  await store.flush()
  for (const project of ['Диск', 'Заметки']) await store.deleteProject(project)

  // Deleting the project clears out what Kelo wrote behind the link, while the user's two pages
  // keep their text.
  expect(listTree(linked)).toEqual([])
  expect(['index.md', 'meeting.md'].map((name) => read(notes, name))).toEqual(['Моё', 'Моё'])
  expect(store.listProjects()).toEqual([])
})

test('a copy that fails halfway leaves nothing that could pass for the recording', async () => {
  const store = openTestStore()
  const folder = store.meetingDir(store.add(aMeeting()))
  // Writes part of the file before failing, as a full disk would. A copy made straight to
  // audio.wav would leave a broken recording there.
  vi.spyOn(fs.promises, 'copyFile').mockImplementationOnce(async (_source, target) => {
    fs.writeFileSync(target, 'reco')
    throw new Error('disk full')
  })

  await expect(store.attachAudio('m1', audioSource())).rejects.toThrow('disk full')
  expect(listTree(folder)).toEqual(['meeting.md', 'transcript.raw.md'])
  expect(store.get('m1')?.hasAudio).toBe(false)
})

test('a failed file write does not fail the edit, and the next edit catches up', async () => {
  const store = openTestStore()
  const folder = store.meetingDir(store.add(aMeeting()))
  await store.flush()
  const logged = vi.spyOn(console, 'error')
  // Fails one write only. The edits below must not throw, because the index already holds them
  // when their files are written.
  vi.spyOn(fs.promises, 'writeFile').mockRejectedValueOnce(new Error('disk full'))

  store.renameSpeaker('m1', 's1', 'Анна')
  store.editSegment('m1', 'g1', 'Поправка')
  await store.flush()
  expect(logged.mock.lastCall?.[0]).toBe('Kelo store: failed to write meeting.md for m1')
  // The name comes from one edit and the text from the other. Both are there because the page is
  // rendered from the whole record, so a lost write needs no replay.
  expect(read(folder, 'meeting.md')).toContain('Анна: Поправка')
})

test('the next start removes a folder that its deletion left, and no log names it', async () => {
  const dbDir = tempDir()
  const store = openTestStore({ dbDir })
  const folder = store.meetingDir(store.add(aMeeting()))
  await store.flush()
  const logged = vi.spyOn(console, 'error')
  // rmdir refuses a folder that still has files, so this gives a real ENOTEMPTY error whose
  // message contains the path. That makes the check on the log meaningful.
  vi.spyOn(fs.promises, 'rm').mockImplementationOnce((target) => fs.promises.rmdir(target))

  await store.deleteMeeting('m1')
  expect(fs.existsSync(folder)).toBe(true)
  expect(inspect(logged.mock.lastCall)).toContain('ENOTEMPTY')
  expect(inspect(logged.mock.lastCall)).not.toContain(path.basename(folder))

  // Opening the store queues the removal that is still on record, and flush() waits for it.
  await openTestStore({ dbDir }).flush()
  expect(fs.existsSync(folder)).toBe(false)
})

test('no log names a project whose folder cannot be removed', async () => {
  const store = openTestStore()
  store.createProject('Тайна')
  await store.flush()
  const logged = vi.spyOn(console, 'error')
  // The first rm here is of the project's index.md, and rmdir on a file fails with ENOTDIR.
  vi.spyOn(fs.promises, 'rm').mockImplementationOnce((page) => fs.promises.rmdir(page))

  await store.deleteProject('Тайна')
  expect(inspect(logged.mock.calls)).toContain('ENOTDIR')
  // Case is ignored because the folder's name is the project's in lower case.
  expect(inspect(logged.mock.calls)).not.toMatch(/тайна/i)
})

test('a new meetings folder is used from then on, and nothing is moved into it', async () => {
  const store = openTestStore()
  store.add(aMeeting())
  await store.attachAudio('m1', audioSource())
  await store.flush()
  const [oldBase, newBase] = [store.baseDir(), path.join(tempDir(), 'new')]

  store.setStorageDir(newBase)
  // Choosing a folder creates nothing; the first write into it does.
  expect(fs.existsSync(newBase)).toBe(false)
  // Audio is looked up under the current folder, and the recording stayed in the old one.
  // Switching back finds it again, even though the project has changed meanwhile.
  expect(store.setProject('m1', 'Релиз').hasAudio).toBe(false)
  await store.flush()
  expect(read(newBase, 'релиз/index.md')).toContain('Планёрка')

  store.setStorageDir(oldBase)
  expect(store.get('m1')?.hasAudio).toBe(true)
})

test('opens and keeps edits while the meetings folder cannot be created', async () => {
  const drive = path.join(tempDir(), 'drive')
  fs.writeFileSync(drive, 'a file, so that no folder can be made below it')
  const store = openTestStore({ baseDir: path.join(drive, 'meetings') })

  const folder = store.meetingDir(store.add(aMeeting()))
  store.editSegment('m1', 'g1', 'Поправка')
  // Unlike an edit, which the index can hold until the folder is back, a recording has nowhere to
  // go, so the caller has to learn of the failure.
  await expect(store.attachAudio('m1', audioSource())).rejects.toThrow()

  fs.rmSync(drive)
  // This edit makes the page catch up, including the text that was changed while the folder could
  // not be created.
  store.renameSpeaker('m1', 's1', 'Анна')
  await store.flush()
  expect(read(folder, 'meeting.md')).toContain('Анна: Поправка')
})

test('refuses an index that has been emptied, but not one that no meeting was ever in', async () => {
  const dbDir = tempDir()
  const file = path.join(dbDir, 'index.db')
  fs.writeFileSync(file, '')
  const store = openTestStore({ dbDir })
  store.add(aMeeting())
  await store.close()

  // The same empty file as before, but now the meetings folder holds a meeting's files, so a fresh
  // index would hide them.
  fs.writeFileSync(file, '')
  expect(() => openTestStore({ dbDir })).toThrow(`${file} cannot be read`)
  // The refusal comes before the database is opened, so the file is left as it was found.
  expect(fs.statSync(file).size).toBe(0)
})

test('never hands out or removes a path outside the meetings folder', async () => {
  const store = openTestStore()
  const outside = path.join(path.dirname(store.baseDir()), 'meetings-backup', 'audio.wav')
  fs.cpSync(audioSource(), outside)
  store.add(aMeeting({ id: 'm1' }))
  store.add(aMeeting({ id: 'm2' }))
  await store.flush()
  // Points m1 at a sibling of the meetings folder and m2 at the meetings folder itself. Followed
  // blindly, deleting m2 would take every other meeting with it.
  store.rawDb().exec("UPDATE meetings SET folder = iif(id = 'm1', '../meetings-backup', '.')")

  expect(store.audioPath('m1')).toBeNull()
  await store.deleteMeeting('m1')
  await store.deleteMeeting('m2')
  expect(fs.existsSync(outside)).toBe(true)
  expect(listTree(store.baseDir())).toHaveLength(5)
})

test("a document's date and time follow its schedule while its folder stays", async () => {
  const store = openTestStore()
  const folder = store.meetingDir(store.add(aMeeting({ kind: 'note', time: '' })))
  // Built from local parts, so the expected times hold in any time zone. Month 2 is March, and
  // every time falls on the half hour: 09:30 plus 45 minutes gives 10:15.
  const local = (day: number, hour: number) => new Date(2026, 2, day, hour, 30).toISOString()

  expect(store.updateNoteSchedule('m1', local(10, 9), 45)).toMatchObject({
    date: '2026-03-10',
    dateLabel: '10 марта',
    time: '09:30–10:15',
  })
  store.linkMeetingToCalendarEvent('m1', {
    eventId: 'e1',
    connectionId: 'c1',
    title: 'Синк',
    startUtc: local(11, 15),
    endUtc: local(11, 16),
    manual: true,
    applyEventTime: true,
  })
  await store.flush()
  // Reads through the path taken before both date changes, which proves that the folder did not
  // move.
  expect(read(folder, 'meeting.md')).toContain('time: 15:30–16:30\ndurationMin: 0')
  // Without a start the note loses its time but keeps the date that the calendar event gave it.
  expect(store.updateNoteSchedule('m1', null, 0)).toMatchObject({ date: '2026-03-11', time: '' })
})

test('the last edit reaches the file without a turn of the event loop, for a quit', async () => {
  const store = openTestStore()
  const { id } = store.add(aMeeting())
  await store.flush()

  store.setSummary(id, 'Черновик')
  const edited = store.setSummary(id, 'Итоги')
  // Nothing is awaited between the edits and the read, so a queued write could not have run yet.
  // The page must show the second summary.
  store.writeMeetingFilesNow()
  expect(read(store.meetingDir(edited), 'meeting.md')).toBe(renderMeetingMd(edited))
})
