/*
 * Runs the erasure on real SQLite files and then searches their raw bytes, since a query hides a
 * deleted row even where its text remains. Each test changes the archive through the store and
 * drives the generator over the same connection. One test also writes while the generator is
 * suspended between two steps.
 */
import { createHash } from 'node:crypto'
import fs from 'node:fs'
import { expect, test } from 'vitest'
import { openTestDb, openTestStore } from '../../../../test/support/archive/testStores.ts'
import { aMeeting, aSegment } from '../../../../test/support/builders.ts'
import type { Connection } from '../database/sqlite.ts'
import { eraseDeleted } from './eraseDeleted.ts'

/** They have no beginning in common, which the full-text index would store only once. */
const words = (text: string, count: number) =>
  Array.from({ length: count }, (_, n) =>
    createHash('sha1').update(`${text} ${n}`).digest('hex').slice(0, 16),
  )

const saying = (id: string, said: string[]) =>
  aMeeting({ id, segments: [aSegment({ text: said.join(' ') })] })

function erase(db: Connection): void {
  // A generator does nothing until it is iterated, so this empty loop is what carries it through
  // to the closing checkpoint.
  for (const _ of eraseDeleted(db));
}

/** The index keeps the end of a word that begins like the one before it. */
function wordsLeft(db: Connection, gone: string[]): string[] {
  // Commits may still lie in the write-ahead log. Latin1 turns each byte into one character, and
  // the comma from `join` keeps a word from matching across the two files.
  const bytes = ['', '-wal'].map((end) => fs.readFileSync(db.name + end, 'latin1')).join()
  return gone.filter((word) => bytes.includes(word.slice(6)))
}

// Which parts of the full-text index are merged depends on how many there are, and how large.
test.each([1, 2, 5])('in an archive of %s, no word of a deleted meeting is left', (count) => {
  const store = openTestDb()
  const db = store.rawDb()
  // With two meetings, edits 0 to 3 go to m0, m1, m0 and m1.
  const say = (n: number, text: string) => store.add(saying(`m${n % count}`, words(text, 200)))
  for (let n = 0; n < count; n += 1) say(n, `first ${n}`)
  const left = Array.from({ length: 12 }, (_, round) => {
    const deleted = words(`deleted ${round}`, round % 2 ? 30 : 600)
    store.add(saying('deleted', deleted))
    for (let edit = 0; edit < round % 5; edit += 1) say(edit, `edited ${round} ${edit}`)
    store.deleteMeeting('deleted')
    erase(db)
    return wordsLeft(db, deleted).length
  })
  expect(left).toEqual(left.map(() => 0))
})

test('takes turns with the application, and keeps everything else', () => {
  const store = openTestDb()
  const db = store.rawDb()
  for (let n = 0; n < 40; n += 1) store.add(saying(`m${n}`, words(`m${n}`, 400)))
  for (let n = 0; n < 40; n += 2) store.deleteMeeting(`m${n}`)
  let steps = 0
  for (const _ of eraseDeleted(db)) {
    steps += 1
    store.add(saying(`m${steps}`, words(`again ${steps}`, 10)))
  }
  // The first yield follows the filler, so more than two means that merging paused at least twice.
  expect(steps).toBeGreaterThan(2)
  expect(db.pragma('integrity_check', { simple: true })).toBe('ok')
  // Throws if the index is inconsistent, so it needs no `expect`.
  db.exec("INSERT INTO search_fts (search_fts) VALUES ('integrity-check')")
  const texts = (table: string) => db.prepare(`SELECT text FROM ${table} ORDER BY 1`).pluck().all()
  expect(texts('search_fts')).toEqual(texts('segments'))
})

test('no former name of a project is left, also where a meeting or a chat had it', async () => {
  const store = openTestStore()
  for (const [index, project] of ['Renamed', 'Deleted'].entries()) {
    store.add(aMeeting({ id: `m${index}`, project }))
    store.createAgentConversation({ firstQuestion: 'Когда?', projectId: project })
  }
  await store.renameProject('Renamed', 'Новый')
  await store.deleteProject('Deleted')
  erase(store.rawDb())
  // The main file is enough, as the checkpoint has copied the log into it.
  expect(fs.readFileSync(store.rawDb().name, 'latin1').match(/renamed|deleted/gi)).toBeNull()
})
