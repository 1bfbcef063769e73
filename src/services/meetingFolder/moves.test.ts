/*
 * Runs a store on temporary folders and checks on disk where a meeting's files end up after its
 * project, its title or the drive changes. Many tests begin with `setUp`, which leaves meeting
 * `m1` with a recording in project A, and then ask for a change that the index takes at once and
 * the files follow later. That is why they await `flush` or `close` before they look at the tree.
 * Trouble is staged by making one `rename` or `rm` fail or wait, and a restart by opening a second
 * store on the same `dbDir`.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import {
  audioSource,
  listTree,
  openTestDb,
  openTestStore,
} from '../../../test/support/archive/testStores.ts'
import { aMeeting } from '../../../test/support/builders.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { slugifyUntruncated } from '../../main/store/files/paths.ts'
import type { RealMeetingStore } from './realMeetingStore.ts'

/**
 * `project` is the folder's name, not the project's, so a meeting in project C is looked for with
 * `folderIn('c')`. The day and title are fixed, which also fits a meeting that was renamed without
 * being moved, since its folder keeps its name.
 */
const folderIn = (project: string, id = 'm1') => `${project}/2026-09/2026-09-22_планёрка_${id}`
const audioFiles = (store: RealMeetingStore) =>
  listTree(store.baseDir()).filter((file) => file.endsWith('.wav'))

/**
 * The flush at the end matters: with nothing left in the queue, the next rename a test holds or
 * refuses belongs to the change that the test itself makes.
 */
async function setUp() {
  const dbDir = tempDir()
  const store = openTestStore({ dbDir })
  store.add(aMeeting({ project: 'A' }))
  await store.attachAudio('m1', audioSource())
  await store.flush()
  const inBase = (...names: string[]) => path.join(store.baseDir(), ...names)
  // Missing parent folders are made too, so a test can occupy a destination before any move has
  // got there.
  const put = (file: string, content = 'своё') => {
    fs.mkdirSync(path.dirname(inBase(file)), { recursive: true })
    fs.writeFileSync(inBase(file), content)
  }
  return {
    dbDir,
    store,
    inBase,
    put,
    read: (file: string) => fs.readFileSync(inBase(file), 'utf8'),
  }
}

/**
 * Only one call fails, and later ones reach the real `rename` again. The error carries a `code` as
 * Node's own do, because `EXDEV` has to be told apart from a plain refusal.
 */
function refuseNextRename(code: string) {
  vi.spyOn(fs.promises, 'rename').mockRejectedValueOnce(Object.assign(new Error(code), { code }))
}

// Nothing is awaited between the calls, so both moves are on record before the first can begin.
// The files must pass through or skip `b` and end up in `c`, with the recording among them.
test('edits, audio and moves asked for in one breath end up in one folder', async () => {
  const store = openTestStore()
  store.add(aMeeting({ project: 'A' }))
  store.setProject('m1', 'B')
  const attached = store.attachAudio('m1', audioSource())
  store.editSegment('m1', 'g1', 'Поправка')
  store.setProject('m1', 'C')
  await attached
  await store.flush()

  expect(listTree(store.baseDir()).filter((file) => file.includes('m1'))).toEqual(
    ['audio.wav', 'meeting.md', 'transcript.raw.md'].map((name) => `${folderIn('c')}/${name}`),
  )

  // The deletion follows without a flush, while the files may still lie in `c` and the index
  // already says D.
  store.setProject('m1', 'D')
  await store.deleteMeeting('m1')
  expect(listTree(store.baseDir()).filter((file) => file.includes('m1'))).toEqual([])
})

/** Keeps the next rename from beginning until the returned function is called. */
function holdNextRename(): () => void {
  // The real `rename` is picked up before the spy takes its place, so the held call goes straight
  // on to it once released.
  const { promise, resolve } = Promise.withResolvers<void>()
  const { rename } = fs.promises
  vi.spyOn(fs.promises, 'rename').mockImplementationOnce((from, to) =>
    promise.then(() => rename(from, to)),
  )
  return resolve
}

/**
 * The project to delete is B, although the folder may still lie under `a`: `setProject` changes
 * the index at once, and membership is read from there.
 */
const DELETIONS: [string, (store: RealMeetingStore) => Promise<unknown>][] = [
  ['meeting', (store) => store.deleteMeeting('m1')],
  ['project', (store) => store.deleteProject('B')],
]

test.each(DELETIONS)(
  'a %s that is deleted during a move leaves no recording on disk',
  async (_, remove) => {
    const { store } = await setUp()
    const release = holdNextRename()
    store.setProject('m1', 'B')
    // `setProject` returns before its queued move starts. Waiting for the call makes sure that the
    // deletion arrives with the rename under way.
    await expect.poll(() => fs.promises.rename).toHaveBeenCalled()

    const removed = remove(store)
    // Gives the deletion a turn to get going while the rename is still held.
    await new Promise(setImmediate)
    release()
    await removed
    await store.flush()
    expect(audioFiles(store)).toEqual([])
  },
)

test.each(DELETIONS)(
  'a %s that is deleted as a move begins leaves none either',
  async (_, remove) => {
    const { store } = await setUp()
    // Here no rename begins at all. The move finds the hold, notes that it waits and ends its
    // task, so the flush below can finish. Releasing the hold would queue the move again, just
    // after the deletion was asked for.
    const release = store.holdFolder('m1')
    store.setProject('m1', 'B')
    await store.flush()

    const removed = remove(store)
    release()
    await removed
    await store.flush()
    expect(audioFiles(store)).toEqual([])
  },
)

test('a folder that got another name in a move, and was in use when deleted, goes at the next start', async () => {
  const { store, dbDir } = await setUp()
  store.renameMeeting('m1', 'Ретро')
  await store.flush()
  const release = holdNextRename()
  store.setProject('m1', 'B')
  await expect.poll(() => fs.promises.rename).toHaveBeenCalled()
  // The removal fails once, as with a file in use. `deleteMeeting` still resolves and the
  // recording stays, so the next start has to find the folder under the name that the move gave
  // it.
  vi.spyOn(fs.promises, 'rm').mockRejectedValueOnce(new Error('EBUSY'))

  const removed = store.deleteMeeting('m1')
  release()
  await removed
  expect(audioFiles(store)).toHaveLength(1)
  await store.close()
  const next = openTestStore({ dbDir })
  await next.flush()
  expect(audioFiles(next)).toEqual([])
})

test('a recording that is stored in a project just after its deletion was asked for stays', async () => {
  const { store } = await setUp()
  const release = holdNextRename()
  store.editSegment('m1', 'g1', 'Поправка')
  const deleted = store.deleteProject('A')
  // Added after the call but before the deletion is done. Only `m1` may go, and A stays in the
  // list because `m2` is now in it.
  store.add(aMeeting({ id: 'm2', project: 'A' }))
  release()

  expect(await deleted).toEqual(['A'])
  expect(store.list()).toMatchObject([{ id: 'm2' }])
})

test('a meeting whose move is refused keeps its folder under the new project', async () => {
  const { dbDir, store, inBase, put, read } = await setUp()
  // Somebody else's file already fills the destination, so the move is refused rather than mixing
  // the two folders.
  put(`${folderIn('b')}/чужое.txt`)

  store.setProject('m1', 'B')
  await store.close()
  expect(read(`${folderIn('a')}/meeting.md`)).toContain('project: B')
  expect(read('b/index.md')).toContain('Планёрка')

  const reopened = openTestStore({ dbDir })
  // `m1` belongs to B by now, though its folder lies under `a`. Deleting A must therefore spare
  // it, and deleting B must reach into `a` for it while leaving the foreign file under `b` alone.
  await reopened.deleteProject('A')
  expect(reopened.audioPath('m1')).toBe(inBase(folderIn('a'), 'audio.wav'))
  await reopened.deleteProject('B')
  expect(audioFiles(reopened)).toEqual([])
  expect(read(`${folderIn('b')}/чужое.txt`)).toBe('своё')
})

test('a refused move that a later one has replaced leaves no empty folder', async () => {
  const { store } = await setUp()
  store.createProject('B')
  await store.flush()

  // When the move to B is refused, the one to C is already on record. `carryOutPlannedMoves` then
  // gives up the first, tidies its destination and goes on from `a` to `c`. Without a later move
  // it would keep the refused one for the next start.
  refuseNextRename('EBUSY')
  store.setProject('m1', 'B')
  store.setProject('m1', 'C')
  await store.flush()
  const files = listTree(store.baseDir())
  expect(files.filter((file) => file.startsWith('b/'))).toEqual(['b/index.md'])
  expect(audioFiles(store)).toEqual([`${folderIn('c')}/audio.wav`])
})

test('a move to another device copies the folder and then removes the source', async () => {
  const { store, inBase, put, read } = await setUp()
  put(`${folderIn('a')}/вложения/схема.txt`)
  // `EXDEV` is what a rename across file systems gives, and it calls for a copy instead of a
  // refusal. The nested file put there above shows that the user's own files are copied along.
  refuseNextRename('EXDEV')

  store.setProject('m1', 'B')
  await store.flush()
  expect(store.audioPath('m1')).toBe(inBase(folderIn('b'), 'audio.wav'))
  expect(read(`${folderIn('b')}/вложения/схема.txt`)).toBe('своё')
  // The mask drops the file type bits and leaves the permissions: the copy may be read and written
  // by its owner only.
  expect(fs.statSync(inBase(folderIn('b'), 'вложения/схема.txt')).mode & 0o777).toBe(0o600)
  expect(fs.existsSync(inBase(folderIn('a')))).toBe(false)
})

test.each([
  { renamed: false, driveAway: false },
  { renamed: true, driveAway: false },
  { renamed: true, driveAway: true },
])('a move cut off by a crash is settled at the next start: %o', async ({ renamed, driveAway }) => {
  const { dbDir, store, inBase, read } = await setUp()
  await store.close()
  // With the store closed, changing the index directly leaves two moves on record, to B and then
  // C, that nobody has carried out.
  const index = openTestDb({ dbDir })
  index.setProject('m1', 'B')
  index.setProject('m1', 'C')
  // The state between the two steps of a move: the files are in `b`, while the index still has `a`
  // stored. The folder is found because the next move on record names `b` and only that one
  // exists.
  if (renamed) fs.renameSync(inBase('a'), inBase('b'))
  // A run that sees none of the files must leave the moves on record for the start that does.
  if (driveAway) await openTestStore({ dbDir, baseDir: tempDir() }).close()

  const restarted = openTestStore({ dbDir })
  // Asked before the flush, so the recording must be found without waiting for the moves to be
  // settled.
  expect(restarted.get('m1')?.hasAudio).toBe(true)
  await restarted.flush()
  expect(restarted.audioPath('m1')).toBe(inBase(folderIn('c'), 'audio.wav'))
  expect(read(`${folderIn('c')}/meeting.md`)).toContain('project: C')
})

test('the empty folder that a crash has left of a move goes at the next start', async () => {
  const { dbDir, store, inBase } = await setUp()
  await store.close()
  fs.mkdirSync(inBase('a/2026-08'))
  // Marks A as still due, as a run that was cut off would have left it. The next start then goes
  // over its folder and drops the empty month, but not the one in use.
  openTestDb({ dbDir }).dueWrites.addProject('A')

  await openTestStore({ dbDir }).flush()
  expect(fs.readdirSync(inBase('a'))).toEqual(['2026-09', 'index.md'])
})

test.each([
  ['a full disk', 'ENOSPC'],
  ['a player that has the recording open', 'EPERM'],
])('a move that %s refuses is made at the next start', async (_, code) => {
  const { dbDir, store, inBase } = await setUp()
  // No later move replaces this one, so it stays on record and is tried again after the restart.
  refuseNextRename(code)
  store.setProject('m1', 'B')
  await store.close()

  const restarted = openTestStore({ dbDir })
  await restarted.flush()
  expect(restarted.audioPath('m1')).toBe(inBase(folderIn('b'), 'audio.wav'))
  expect(listTree(inBase())).not.toContain('a/2026-09/')
})

test('a meeting that has neither recording nor raw transcript moves along, too', async () => {
  const { dbDir, store, inBase } = await setUp()
  store.add(aMeeting({ id: 'm2', project: 'A' }), { writeRaw: false })
  store.add(aMeeting({ id: 'm3', project: 'A', transcriptStatus: 'none' }), { writeRaw: false })
  await store.attachAudio('m3', audioSource())
  // `m3` had a recording and lost it, while `m2` had none from the start. Both folders hold just
  // `meeting.md`, which must be enough for them to count as found.
  await store.deleteMeetingAudio('m3')
  await store.close()

  const restarted = openTestStore({ dbDir })
  for (const id of ['m2', 'm3']) restarted.setProject(id, 'B')
  await restarted.flush()
  expect(listTree(inBase('b'))).toEqual([
    ...['m2', 'm3'].map((id) => `${folderIn('b', id).slice(2)}/meeting.md`),
    'index.md',
  ])
})

test('a move makes its way again that another one tidies away', async () => {
  const { store, inBase } = await setUp()
  const { rename } = fs.promises
  store.setProject('m1', 'B')
  vi.spyOn(fs.promises, 'rename').mockImplementationOnce((from, to) => {
    // Takes away the destination's parent, still empty at this point, so the real rename fails for
    // want of it. The move has to make the parent again and retry.
    fs.rmdirSync(path.dirname(String(to)))
    return rename(from, to)
  })
  await store.flush()
  expect(store.audioPath('m1')).toBe(inBase(folderIn('b'), 'audio.wav'))
})

test.each(['its drive is away', 'another meetings folder is chosen'])(
  'a meeting moved while %s gets its recording back',
  async (reason) => {
    const { dbDir, store, inBase } = await setUp()
    await store.close()
    const isDriveAway = reason.includes('drive')
    const drive = path.join(tempDir(), 'drive')
    if (isDriveAway) fs.renameSync(inBase(), drive)

    // The second run finds the folder that the first one has made.
    for (const project of ['B', 'C']) {
      // Without a `baseDir` the store looks in the usual place, where the drive is gone; otherwise
      // it gets a folder that does not exist yet. Two runs leave two moves on record, and the last
      // one, to C, must win.
      const away = openTestStore({ dbDir, ...(!isDriveAway && { baseDir: `${drive} 2` }) })
      away.editSegment('m1', 'g1', 'Поправка')
      away.setProject('m1', project)
      await away.close()
    }

    if (isDriveAway) {
      // What the runs wrote in the drive's place has to go first, since a folder cannot be renamed
      // onto one that is not empty.
      fs.rmSync(inBase(), { recursive: true })
      fs.renameSync(drive, inBase())
    }
    const back = openTestStore({ dbDir })
    expect(back.get('m1')?.hasAudio).toBe(true)
    await back.flush()
    expect(back.audioPath('m1')).toBe(inBase(folderIn('c'), 'audio.wav'))
  },
)

test.each([false, true])(
  'an edit while the drive is away reaches its files, moved: %s',
  async (isMoved) => {
    const { dbDir, store, inBase, read } = await setUp()
    await store.close()
    const drive = path.join(tempDir(), 'drive')
    fs.renameSync(inBase(), drive)
    const away = openTestStore({ dbDir })
    away.editSegment('m1', 'g1', 'Поправка')
    away.renameMeeting('m1', 'Ретро')
    if (isMoved) away.setProject('m1', 'B')
    await away.close()
    // This start finds what the last run has put in the drive's place.
    await openTestStore({ dbDir }).close()
    fs.rmSync(inBase(), { recursive: true })
    fs.renameSync(drive, inBase())

    const back = openTestStore({ dbDir })
    await back.flush()
    // Taken from the recording's path, so the check does not depend on the name that the folder
    // has ended up with.
    const folder = path.relative(inBase(), path.dirname(back.audioPath('m1') ?? ''))
    expect(read(path.join(folder, 'meeting.md'))).toMatch(/^# Ретро\n.*Поправка/ms)
    expect(read(isMoved ? 'b/index.md' : 'a/index.md')).toContain('Ретро')
  },
)

test('renaming a project takes its meetings along and removes the emptied folder', async () => {
  const { store, inBase, read } = await setUp()
  store.createProject('Релиз 1')
  await expect(store.renameProject('Без проекта', 'X')).rejects.toThrow('PROJECT_PROTECTED')
  await expect(store.deleteProject('Без проекта')).rejects.toThrow('PROJECT_PROTECTED')
  await expect(store.renameProject('A', '  ')).rejects.toThrow('PROJECT_INVALID')
  await expect(store.renameProject('A', 'Без проекта')).rejects.toThrow('PROJECT_INVALID')
  // Case and repeated spaces do not make a name different, so this is the existing `Релиз 1`.
  await expect(store.renameProject('A', 'релиз  1')).rejects.toThrow('PROJECT_EXISTS')
  await expect(store.renameProject('A', 'без проекта')).rejects.toThrow('PROJECT_EXISTS')

  expect(await store.renameProject('A', ' B ')).toEqual(['B', 'Релиз 1'])
  expect(fs.readdirSync(inBase()).sort()).toEqual(['b', 'релиз-1'])

  // A change of case alone keeps the folder `b`; only the name in the list and the page's heading
  // change.
  expect(await store.renameProject('B', 'b')).toEqual(['b', 'Релиз 1'])
  expect(read('b/index.md')).toMatch(/^# b\n.*Планёрка/s)
  expect(store.audioPath('m1')).toBe(inBase(folderIn('b'), 'audio.wav'))
})

test('a project renamed while a recording is being read leaves no empty folder', async () => {
  const { store, inBase } = await setUp()
  const release = store.holdFolder('m1')
  // This resolves although the folder is still held: the move's task ends instead of waiting for
  // the reader. Only the release queues the move again, and that later move must also remove the
  // emptied `a`.
  await store.renameProject('A', 'B')
  release()
  await store.flush()
  expect(fs.readdirSync(inBase())).toEqual(['b'])
})

test('renaming a project spares the folder of a meeting that could not move', async () => {
  const { store, inBase } = await setUp()
  // The refused meeting stays in `a`, so the clean-up after the renaming must not take that folder
  // away.
  refuseNextRename('EACCES')

  expect(await store.renameProject('A', 'B')).toEqual(['B'])
  expect(store.audioPath('m1')).toBe(inBase(folderIn('a'), 'audio.wav'))
})

test('a project has a folder of its own, whatever others are called', async () => {
  const { dbDir, store, inBase, read } = await setUp()
  // Different names can lead to one folder name. `C++` comes first and gets `c`, so `C#` gets
  // `c-2`; `Релиз 1.1` takes `релиз-11`, so the later `Релиз 11` gets `релиз-11-2`.
  for (const name of ['C++', 'C#', 'Релиз 1.1']) store.createProject(name)
  await store.renameProject('A', 'Релиз 11')
  store.add(aMeeting({ id: 'm2', project: 'C#' }))
  store.setProject('m1', 'C#')
  await store.close()

  const reopened = openTestStore({ dbDir })
  expect(fs.readdirSync(inBase()).sort()).toEqual(['c', 'c-2', 'релиз-11', 'релиз-11-2'])
  expect(audioFiles(reopened)).toEqual([`${folderIn('c-2')}/audio.wav`])
  expect([read('c/index.md'), read('c-2/index.md')]).toEqual([
    expect.not.stringContaining('Планёрка'),
    expect.stringMatching(/^# C#\n.*Планёрка/s),
  ])

  // The project keeps `c-2` even under its new spelling, and later deletions must each hit the
  // project's own folder and not its neighbour's.
  await reopened.renameProject('C#', 'c#')
  expect(audioFiles(reopened)).toEqual([`${folderIn('c-2')}/audio.wav`])
  await reopened.deleteProject('Релиз 11')
  await reopened.deleteProject('C++')
  expect(fs.readdirSync(inBase()).sort()).toEqual(['c-2', 'релиз-11'])
  await reopened.deleteProject('c#')
  await reopened.deleteProject('Релиз 1.1')
  expect(listTree(inBase())).toEqual([])
  // The names are given back as well, with no row left for a deleted project.
  expect(reopened.rawDb().prepare('SELECT * FROM project_folders').all()).toEqual([])
})

test('two projects that an older version put into one folder share its page', async () => {
  const { store, read } = await setUp()
  for (const name of ['a', 'БЕЗ ПРОЕКТА']) {
    expect(() => store.createProject(name)).toThrow('PROJECT_EXISTS')
  }
  // Asking for the exact name again is no error, unlike another spelling of it.
  expect(store.createProject('A')).toEqual(['A'])

  // `add` accepts a spelling that `createProject` refuses, which gives two projects, `A` and `a`,
  // in the one folder `a`.
  store.add(aMeeting({ id: 'm2', project: 'a', title: 'Ретро', date: '2026-09-23' }))
  // Whichever of the two was asked for last, the page must list the meetings of both, the one of
  // the 23rd above that of the 22nd.
  for (const project of ['A', 'a']) {
    store.createProject(project)
    await store.flush()
    expect(read('a/index.md')).toMatch(/Ретро.*Планёрка/s)
  }
})

test("deleting a project spares the user's own files and a project that shares its folder", async () => {
  const { store, inBase, put, read } = await setUp()
  store.add(aMeeting({ id: 'm2', project: 'a', title: 'Планёрка' }))
  await store.attachAudio('m2', audioSource())
  // Not flushed, so a write for `m1` may still be waiting when its project is deleted. It must not
  // bring the folder back.
  store.setTags('m1', ['последняя правка'])
  put('a/договор.pdf')

  expect(await store.deleteProject('A')).toEqual(['a'])
  expect(audioFiles(store)).toEqual([`${folderIn('a', 'm2')}/audio.wav`])
  expect(read('a/index.md')).toMatch(/^# a\n/)

  await store.deleteProject('a')
  expect(listTree(inBase())).toEqual(['a/договор.pdf'])
})

test.each<[string, (store: RealMeetingStore) => unknown]>([
  ['its meeting gets another project', (store) => store.setProject('m1', 'B')],
  ['its project is renamed', (store) => store.renameProject('A', 'B')],
])('a folder that an older version named comes along when %s', async (_, move) => {
  const { store, inBase } = await setUp()
  fs.renameSync(inBase(folderIn('a')), inBase('a/2026-09/2026-09-22_планёрка'))
  // Without a stored folder the meeting is found by project, date and title. The change must pin
  // the folder first, or the search would go to `b` while the files are in `a`.
  store.rawDb().exec('UPDATE meetings SET folder = NULL')
  await move(store)
  await store.flush()
  expect(store.audioPath('m1')).toBe(inBase(folderIn('b'), 'audio.wav'))
})

test('finds the folders that older versions named, and keeps them through edits', async () => {
  const store = openTestStore()
  const project = 'Платформа хранения и поиска материалов рабочих встреч команды разработки'
  const projectDir = path.join(store.baseDir(), slugifyUntruncated(project))
  const audio = path.join(projectDir, '2026-09', '2026-09-22_планёрка', 'audio.wav')
  fs.cpSync(audioSource(), audio)
  // The three share project, date and title, and so, once the stored folders are cleared below,
  // the single folder made above.
  for (const id of ['m1', 'm2', 'm3']) store.add(aMeeting({ id, project }))
  store.rawDb().exec('UPDATE meetings SET folder = NULL')

  store.renameMeeting('m1', 'Другое название')
  // The shared folder must stay put: moving it for `m2`, or removing it with `m3`, would take the
  // recording from `m1`.
  store.setProject('m2', project)
  await store.deleteMeeting('m3')
  await store.flush()
  expect([store.audioPath('m1'), store.audioPath('m2')]).toEqual([audio, audio])
  // No second project folder with a shortened name may appear beside the long one.
  expect(fs.readdirSync(store.baseDir())).toEqual([path.basename(projectDir)])

  await store.deleteProject(project)
  expect(listTree(store.baseDir())).toEqual([])
})
