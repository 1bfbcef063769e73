/*
 * Fills a store with decomposed texts, alters its raw rows and opens it again on the same
 * directory. The second open has to compose titles, projects, tags, notes and documents, keep
 * every recording at its path, and let composed queries find the meetings.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import {
  audioSource,
  listTree,
  openTestStore,
} from '../../../../test/support/archive/testStores.ts'
import { aMeeting, aSegment } from '../../../../test/support/builders.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { meetingFolder } from '../files/paths.ts'

/**
 * NFD writes «й» as «и» followed by a combining breve, which looks the same but compares as
 * different.
 */
const apart = (text: string) => text.normalize('NFD')

test('letters stored as macOS spells them are composed once, and their files stay in place', async () => {
  const dbDir = tempDir()
  const old = openTestStore({ dbDir })
  const project = apart('Мой проект')
  const title = apart('Отчётный созвон')
  // The first two differ only in case and composition, so one of them has to remain.
  const tags = ['Найм', apart('найм'), apart('Йога')]
  const notes = [{ id: 'n', text: apart('Ещё') }]
  old.createProject('Мой проект')
  for (const id of ['stored', 'legacy']) {
    old.add(aMeeting({ id, title, project, tags, notes }))
    await old.attachAudio(id, audioSource())
  }
  old.add(aMeeting({ id: 'doc', kind: 'note', segments: [aSegment({ text: apart('Чай') })] }))
  const chat = old.createAgentConversation({ firstQuestion: 'Что?', projectId: project })
  await old.flush()
  const { date } = old.list()[0] ?? { date: '' }
  // Once its stored folder is cleared, this meeting's files can be found only by its names, so
  // they are moved to the path built from the decomposed ones.
  fs.renameSync(
    path.dirname(old.audioPath('legacy') ?? ''),
    meetingFolder(old.baseDir(), project, date, title),
  )
  const recordings = () => listTree(old.baseDir()).filter((file) => file.endsWith('.wav'))
  // Listed after the rename, so that only moves made by the second open would show.
  const before = recordings()
  old.rawDb().exec(`
    UPDATE meta SET value = '12';
    UPDATE meetings SET folder = NULL WHERE id = 'legacy'`)
  await old.close()

  const store = openTestStore({ dbDir })
  await store.flush()
  expect(store.listProjects()).toEqual(['Без проекта', 'Мой проект'])
  expect(store.get('stored')).toMatchObject({
    title: 'Отчётный созвон',
    project: 'Мой проект',
    tags: ['Найм', 'Йога'],
    notes: [{ text: 'Ещё' }],
  })
  expect(recordings()).toEqual(before)
  expect(['stored', 'legacy'].map((id) => store.get(id)?.hasAudio)).toEqual([true, true])
  // The conversation refers to its project by name and must follow the new spelling.
  expect(store.getAgentConversation(chat.id)?.projectId).toBe('Мой проект')

  const search = (query: string, inProject = 'Мой проект') =>
    store.search({ query, project: inProject }).map((hit) => hit.meetingId)
  expect(search('отчётный')).toHaveLength(2)
  expect(search('йога')).toHaveLength(2)
  expect(search('чай', 'Без проекта')).toEqual(['doc'])
})
