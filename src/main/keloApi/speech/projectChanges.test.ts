/*
 * These tests rename, delete and recreate projects while a stop or an import is under way and
 * check where the meeting ends up. Recognition is held so that the change falls between the start
 * of the job and the storing of its result. Later tests send a request that names a project by its
 * old name, move a meeting explicitly, and finish a stop only after a relaunch.
 */
import fs from 'node:fs'
import { expect, test, vi } from 'vitest'
import {
  PROJECT,
  type TestFacade,
  testInstallation,
} from '../../../../test/support/facade/testFacade.ts'
import { DEFAULT_PROJECT_NAME } from '../../../shared/meetings/projects.ts'

const BEGINNINGS: [string, (app: TestFacade) => Promise<unknown>][] = [
  ['a stop', ({ api, aStop }) => api.transcribe(aStop())],
  ['an import', ({ api, anImport }) => api.importMedia(anImport())],
]

/** Recognition has begun, under `PROJECT`, and lasts until `release`. */
async function beginJob(begin: (app: TestFacade) => Promise<unknown>) {
  const installation = testInstallation()
  const app = installation.launch()
  const release = app.workers.hold('asrWorker')
  app.workers.hold('diarWorker')
  await app.api.createProject(PROJECT)
  // Settled rather than awaited directly, so that a test can wait for the job's end even when the
  // job fails.
  const job = Promise.allSettled([begin(app)])
  await vi.waitUntil(() => app.workers.sent('transcribe').length > 0, { timeout: 30_000 })
  return { ...app, job, release, launch: installation.launch }
}

test.each(BEGINNINGS)('%s goes where its project has gone since', async (_, begin) => {
  const { api, job, release } = await beginJob(begin)

  await api.renameProject(PROJECT, 'Бета')
  // The old name is taken again by a new project. The meeting must follow the renames to "Гамма"
  // and not go to this namesake.
  await api.createProject(PROJECT)
  await api.renameProject('Бета', 'Гамма')
  release()

  await job
  expect(await api.listMeetings()).toMatchObject([{ project: 'Гамма' }])
})

test('a stop follows its project on a full disk, too', async () => {
  const { api, job, release } = await beginJob(({ api, aStop }) => api.transcribe(aStop()))
  // Only the synchronous file writes fail, and only during the rename; they work again before the
  // result is stored.
  const full = vi.spyOn(fs, 'writeFileSync').mockImplementation(() => {
    throw Object.assign(new Error('no space left'), { code: 'ENOSPC' })
  })
  await api.renameProject(PROJECT, 'Бета')
  full.mockRestore()
  release()

  await job
  expect(await api.listProjects()).toEqual(['Бета'])
})

test.each(BEGINNINGS)('%s does not bring a deleted project back', async (_, begin) => {
  const { api, job, release } = await beginJob(begin)

  await api.deleteProject(PROJECT)
  release()

  await job
  expect(await api.listMeetings()).toHaveLength(1)
  // The meeting survives the deletion and falls to the default project.
  expect(await api.listProjects()).toEqual([DEFAULT_PROJECT_NAME])
})

test.each([
  ...BEGINNINGS,
  ['a document', ({ api, aNote }: TestFacade) => api.addNote(aNote())] as const,
])('%s follows a project that its page still knows by an old name', async (_, begin) => {
  const app = testInstallation().launch()
  await app.api.createProject(PROJECT)
  await app.api.renameProject(PROJECT, 'Бета')
  // The request still names `PROJECT`, which has become "Бета"; following the rename means that no
  // second project appears.
  await begin(app)
  expect(await app.api.listProjects()).toEqual(['Бета'])

  await app.api.deleteProject('Бета')
  await begin(app)
  expect(await app.api.listProjects()).toEqual([DEFAULT_PROJECT_NAME])
})

test('a meeting can be moved to a name that a renamed project has left free', async () => {
  const { api, aNote } = testInstallation().launch()
  const { id: meetingId } = await api.addNote({ ...aNote(), project: PROJECT })
  await api.renameProject(PROJECT, 'Бета')
  // An explicit move takes the name literally: it creates a project called `PROJECT` again and is
  // not redirected to "Бета".
  await api.setMeetingProject({ meetingId, project: PROJECT })
  expect(await api.listMeetings()).toMatchObject([{ project: PROJECT }])
})

test('a stop that only the next start finishes knows of a rename, too', async () => {
  const { api, kelo, job, launch } = await beginJob(({ api, aStop }) => api.transcribe(aStop()))
  await api.renameProject(PROJECT, 'Бета')
  // Recognition is still held, so closing leaves the stop unfinished. The next launch uses the
  // same installation and has to know of the rename from what was kept there.
  await kelo.close()
  await job

  const next = launch()
  // The leftover stop is finished in the background after launch, so the list is read only once
  // that has ended.
  await next.kelo.leftoversSettled
  expect(await next.api.listMeetings()).toMatchObject([{ project: 'Бета' }])
})
