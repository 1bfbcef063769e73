import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { openTestDb, openTestStore } from '../../../../test/support/archive/testStores.ts'
import { aMeeting, aSegment } from '../../../../test/support/builders.ts'
import { eraseDeleted } from './eraseDeleted.ts'

const MEETINGS = 60
/** Marked at both ends, as they can lie side by side in the file. */
const WORD = /word\d+x[a-y]+[\d_]*z/g

/** Each of its texts holds words of its own, and some run over several pages of the file. */
function wordy(index: number, edition: string) {
  const word = (name: string) => `word${index}x${edition}${name}z`
  const text = (name: string, count: number) =>
    Array.from({ length: count }, (_, n) => word(`${name}${n}`)).join(' ')
  return aMeeting({
    id: `m${index}`,
    title: word('title'),
    summaryMd: text('summary', (index % 8) * 120),
    segments: Array.from({ length: 20 }, (_, n) =>
      aSegment({ id: `g${n}`, text: text(`segment${n}_`, n === 7 ? index * 10 : 12) }),
    ),
  })
}

test('an older library is cleaned while it is worked on, and keeps everything else', async () => {
  const store = openTestDb()
  const db = store.rawDb()
  const file = db.name
  const allWords = () => {
    const folder = path.dirname(file)
    const contents = fs.readdirSync(folder).map((name) => fs.readFileSync(path.join(folder, name)))
    return new Set(Buffer.concat(contents).toString('latin1').match(WORD))
  }
  const meetings = () => JSON.stringify(store.list())
  const deletedWords = () => [...allWords().difference(new Set(meetings().match(WORD)))]

  db.pragma('secure_delete = OFF')
  for (const edition of ['first', 'second']) {
    for (let index = 0; index < MEETINGS; index += 1) store.add(wordy(index, edition))
  }
  for (let index = 0; index < MEETINGS; index += 2) store.deleteMeeting(`m${index}`)
  expect(deletedWords().length).toBeGreaterThan(1000)

  db.pragma('secure_delete = ON')
  const erasing = eraseDeleted(file)
  store.add(wordy(0, 'third'))
  store.deleteMeeting('m1')
  const before = meetings()
  await erasing

  expect(deletedWords().filter((word) => !word.startsWith('word1x'))).toEqual([])
  expect(meetings()).toBe(before)
  expect(db.pragma('integrity_check', { simple: true })).toBe('ok')
  db.exec("INSERT INTO search_fts (search_fts) VALUES ('integrity-check')")
  expect(store.dueErasure()).toBe('deletion')

  await eraseDeleted(file)
  expect(deletedWords()).toEqual([])
  expect(store.dueErasure()).toBeUndefined()
})

test('no former name of a project is left, also where a meeting or a chat had it', async () => {
  const store = openTestStore()
  for (const [index, project] of ['Renamed', 'Deleted'].entries()) {
    store.add(aMeeting({ id: `m${index}`, project }))
    store.createAgentConversation({ firstQuestion: 'Когда?', projectId: project })
  }
  await store.renameProject('Renamed', 'Новый')
  await store.deleteProject('Deleted')
  await eraseDeleted(store.rawDb().name)
  expect(fs.readFileSync(store.rawDb().name, 'latin1').match(/renamed|deleted/gi)).toBeNull()
})

test('a word that the full-text index has wrong holds up nothing', async () => {
  const store = openTestDb()
  store.add(wordy(1, 'first'))
  store.rawDb().unsafeMode(true).exec("UPDATE search_fts_content SET c4 = 'other'")
  await eraseDeleted(store.rawDb().name)
  expect(store.dueErasure()).toBeUndefined()
})

test('a damaged file is left as it is, also where a page in use counts as free', async () => {
  const store = openTestDb()
  for (let index = 0; index < 20; index += 1) store.add(wordy(index, 'first'))
  for (let index = 0; index < 10; index += 1) store.deleteMeeting(`m${index}`)
  const pageInUse = store
    .rawDb()
    .prepare<[], number>("SELECT max(pageno) FROM dbstat WHERE name = 'segments'")
    .pluck()
    .get()
  const file = store.rawDb().name
  store.close()
  const damaged = fs.readFileSync(file)
  const freePages = (damaged.readUInt32BE(32) - 1) * damaged.readUInt16BE(16)
  damaged.writeUInt32BE(Number(pageInUse), freePages + 8)
  fs.writeFileSync(file, damaged)

  await expect(eraseDeleted(file)).rejects.toThrow('the archive is damaged')
  expect(fs.readFileSync(file).equals(damaged)).toBe(true)
})
