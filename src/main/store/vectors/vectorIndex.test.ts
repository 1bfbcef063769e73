/*
 * Exercises the vector index through the store: filling it in batches, keeping it in step with
 * edits, and searching it. Each test opens a library of its own with a mocked embedder that places
 * numeric texts by angle, so the question '0' lies nearer to '10' than to '30'. Segments have no
 * vector until `indexPendingVectors` runs, which is why tests index before they search, and index
 * again after a change. Later tests cover a failing model, a damaged row and an extension that
 * does not load.
 */
import type { Meeting } from '@kelo/shared-types'
import Database from 'better-sqlite3'
import { expect, test, vi } from 'vitest'
import {
  embedByAngle,
  idsOf,
  libraryOf,
  project,
  saying,
} from '../../../../test/support/archive/searchLibrary.ts'
import type { MeetingStoreDb } from '../meetingStoreDb.ts'

/**
 * The embedder's functions are mocks around `embedByAngle`, so a test can count calls or make a
 * single one fail. `near` gives hits as 'meeting/segment' in the order of the search, nearest
 * first.
 */
function open(meetings: Meeting[]) {
  const embedder = { embedQuery: vi.fn(embedByAngle), embedPassage: vi.fn(embedByAngle) }
  const store = libraryOf(meetings, { embedder })
  async function near(question: string, inProject = project, meetingId: string | null = null) {
    const hits = await store.vectorLeg(question, { project: inProject, meetingId, tags: null })
    return hits.map((hit) => `${hit.meetingId}/${hit.segmentId}`)
  }
  return { store, embedder, near }
}

/**
 * Counts the table directly, since a search would not show a leftover vector that is too far away
 * or in another project.
 */
const vectorCount = (store: MeetingStoreDb) =>
  store.rawDb().prepare('SELECT count(*) FROM search_vec').pluck().get()

// Both meetings have segments g1 and g2, so vectors keyed by segment id alone would collide. The
// colon in the long id tests the length prefix of the key: its first segment is stored under
// '17:a-long:meeting-id:g1'.
test('gives each meeting its own vectors, the newest meeting first', async () => {
  const { store, near } = open([
    saying('old', ['10', '30'], { date: '2026-01-01' }),
    saying('a-long:meeting-id', ['20', '40']),
  ])
  // A batch of one takes '20' from the newer meeting, although '10' in the older one is nearer to
  // the question. Three of the four segments remain.
  expect(await store.indexPendingVectors(1)).toBe(1)
  expect(await near('0')).toEqual(['a-long:meeting-id/g1'])
  expect(store.pendingVectorCount()).toBe(3)

  expect(await store.indexPendingVectors(64)).toBe(3)
  expect(await store.indexPendingVectors(64)).toBe(0)
  expect(await near('0')).toEqual([
    'old/g1',
    'a-long:meeting-id/g1',
    'old/g2',
    'a-long:meeting-id/g2',
  ])
})

test('an edit after indexing still waits for the disk', async () => {
  const { store } = open([saying('m', ['10'])])
  // `synchronous` is a setting of the whole connection, so a level changed for writing vectors
  // would also govern later edits if it were not put back.
  const level = () => store.rawDb().pragma('synchronous', { simple: true })
  const before = level()
  expect(await store.indexPendingVectors(1)).toBe(1)
  expect(level()).toBe(before)
})

test('a corrected turn leaves the other turns their vectors', async () => {
  const { store, near } = open([saying('m', ['10', '20', '30'])])
  await store.indexPendingVectors(64)
  store.editSegment('m', 'g2', '40')
  // Only g2 is waiting again, and its old vector at '20' is no longer found. Once indexed at '40'
  // it moves from the middle to the end.
  expect([store.pendingVectorCount(), await near('0')]).toEqual([1, ['m/g1', 'm/g3']])
  await store.indexPendingVectors(64)
  expect(await near('0')).toEqual(['m/g1', 'm/g3', 'm/g2'])
})

test('a renamed project keeps its vectors, and one that takes its old name gets none', async () => {
  const { store, near } = open([saying('m', ['10'])])
  await store.indexPendingVectors(64)
  store.renameProject(project, 'Новый')
  expect(store.pendingVectorCount()).toBe(0)

  store.add(saying('n', ['20']))
  await store.indexPendingVectors(64)
  expect([await near('0', 'Новый'), await near('0')]).toEqual([['m/g1'], ['n/g1']])
  store.deleteProject('Новый')
  // The new meeting is not indexed yet, so a hit under this name could only come from a vector of
  // the deleted project.
  store.add(saying('o', ['30'], { project: 'Новый' }))
  expect([await near('0', 'Новый'), await near('0')]).toEqual([[], ['n/g1']])
})

test('embeds a question once for all projects, also if that fails, and anew when it is repeated', async () => {
  const { store, embedder, near } = open([
    saying('m', ['10']),
    saying('n', ['20'], { project: 'B' }),
  ])
  await store.indexPendingVectors(64)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  embedder.embedQuery.mockRejectedValueOnce(new Error('no model'))
  // The first search fails to embed the question, and the second, in another project, shares that
  // failure without a new call. Repeating the question in the first project starts afresh, so four
  // searches make two calls.
  expect([await near('0'), await near('0', 'B')]).toEqual([[], []])
  expect(embedder.embedQuery).toHaveBeenCalledOnce()
  expect([await near('0'), await near('0', 'B')]).toEqual([['m/g1'], ['n/g1']])
  expect(embedder.embedQuery).toHaveBeenCalledTimes(2)
})

test('searches inside the project or the meeting, and drops what lies too far', async () => {
  const { store, near } = open([
    saying('foreign', Array(25).fill('0'), { project: 'Найм' }),
    saying('crowded-meeting-1', Array(25).fill('10')),
    saying('crowded-meeting-2', ['86', '84']),
  ])
  await store.indexPendingVectors(64)

  // The 25 foreign turns at '0' are nearer than any in the project. Picking the nearest 20 before
  // filtering by project would leave nothing.
  expect(await near('0')).toEqual(Array(20).fill(expect.stringMatching(/^crowded-meeting-1/)))
  // The other meeting's 25 turns at '10' must not use up the places either. Of this meeting's
  // turns '84' is still close enough and '86' is not, so the limit lies between them.
  expect(await near('0', project, 'crowded-meeting-2')).toEqual(['crowded-meeting-2/g2'])
})

// Each case gives the change and then the question and project by which the segment must be found
// once it is indexed again; a deleted meeting has none.
test.each<[string, (store: MeetingStoreDb) => unknown, [string, string] | undefined]>([
  ['edited', (store) => store.editSegment('m1', 'g1', '180'), ['180', project]],
  ['replaced', (store) => store.add(saying('m1', ['180'])), ['180', project]],
  ['moved', (store) => store.setProject('m1', 'Найм'), ['0', 'Найм']],
  ['deleted', (store) => store.deleteMeeting('m1'), undefined],
])(
  'keeps no old vector of a segment %s during or after its embedding',
  async (_how, change, foundBy) => {
    for (const during of [true, false]) {
      const { store, embedder, near } = open([saying('m1', ['0'])])
      // Making the change inside the embedder puts it between reading the text and storing the
      // vector. The result then belongs to an outdated segment and must not be stored, though the
      // batch still counts it as handled.
      embedder.embedPassage.mockImplementationOnce((text) => {
        if (during) change(store)
        return embedByAngle(text)
      })
      expect(await store.indexPendingVectors(64)).toBe(1)
      if (!during) change(store)
      expect(vectorCount(store)).toBe(0)

      await store.indexPendingVectors(64)
      expect(store.pendingVectorCount()).toBe(0)
      // The old text's question finds nothing in the old project: '180' is too far away, and the
      // moved or deleted segment is no longer there.
      expect(await near('0')).toEqual([])
      if (foundBy) expect(await near(...foundBy)).toEqual(['m1/g1'])
    }
  },
)

test('leaves segments pending while the model fails, and the agent searches by words', async () => {
  const { store, embedder } = open([saying('m1', ['смета', 'план', 'итог'])])
  embedder.embedQuery.mockRejectedValue(new Error('no model'))
  // Three calls in turn: a failure, a good vector, and one of the wrong length. Later calls fall
  // back to `embedByAngle`.
  embedder.embedPassage
    .mockRejectedValueOnce(new Error('no model'))
    .mockImplementationOnce(embedByAngle)
    .mockResolvedValueOnce(new Float32Array(7))

  expect(await store.indexPendingVectors(64)).toBe(0)
  expect(idsOf(await store.searchForAgent({ query: 'смета', project }))).toEqual(['m1'])
  // A batch stops at its first failure. The first run therefore stores none, this one stores a
  // single vector before the one of length 7 ends it, and the next run stores the other two.
  expect(await store.indexPendingVectors(64)).toBe(1)
  expect(await store.indexPendingVectors(64)).toBe(2)
  expect(vectorCount(store)).toBe(3)
})

test('skips a damaged row and logs its shape, never its text', async () => {
  const warn = vi.spyOn(console, 'warn')
  const { store } = open([saying('m1', ['секрет', 'план'])])
  // The blob comes back as a Buffer, whose `typeof` is 'object', and so fails the check in
  // `isPendingVecRow`.
  store.rawDb().exec("UPDATE segments SET text = CAST(text AS BLOB) WHERE id = 'g1'")

  expect(await store.indexPendingVectors(64)).toBe(1)
  // Comparing all calls with their arguments also fails if a second warning, or a second argument
  // carrying the row, is logged.
  expect(warn.mock.calls).toEqual([[expect.stringMatching(/text:object\} missing=\{\}$/)]])
})

test('searches by words alone when the extension does not load', async () => {
  // The mock has to be in place before `open`, because the extension is loaded while the store is
  // being opened.
  vi.spyOn(Database.prototype, 'loadExtension').mockImplementation(() => {
    throw new Error('blocked')
  })
  const { store, embedder } = open([saying('m1', ['смета'])])

  expect(store.vectorSearchEnabled()).toBe(false)
  // Nothing counts as pending without the extension; otherwise an indexer would keep finding work
  // that it cannot do.
  expect([store.pendingVectorCount(), await store.indexPendingVectors(64)]).toEqual([0, 0])
  expect(idsOf(await store.searchForAgent({ query: 'смета', project }))).toEqual(['m1'])
  expect(embedder.embedQuery).not.toHaveBeenCalled()
})
