/*
 * Checks how edits to a transcript change a meeting's turns, speakers and participants, and the
 * search rows that must follow them. `setUp` stores a meeting `m1` whose speakers and turns share
 * numbers, so `g2` is spoken by `s2` unless a test says otherwise. Its `indexed` reads the search
 * table directly, which shows what a search would see and not just what the store returns.
 */
import type { Meeting } from '@kelo/shared-types'
import { expect, test } from 'vitest'
import { openTestDb } from '../../../../test/support/archive/testStores.ts'
import { aMeeting, aSegment, aSpeaker } from '../../../../test/support/builders.ts'
import { PALETTE, paletteColor } from '../../../shared/meetings/palette.ts'

const speaker = (n: number) =>
  aSpeaker({ id: `s${n}`, name: `Спикер ${n}`, color: paletteColor(n - 1) })
const turn = (n: number, speakerId = `s${n}`) =>
  aSegment({ id: `g${n}`, speakerId, text: `Реплика ${n}` })
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

/** A meeting of `speakers` speakers, the first `speaking` of whom have one turn each. */
function setUp(speakers: number, speaking = speakers, overrides: Partial<Meeting> = {}) {
  const db = openTestDb()
  const segments = upTo(speaking).map((n) => turn(n))
  db.add(aMeeting({ speakers: upTo(speakers).map(speaker), segments, ...overrides }))
  const query = "SELECT speaker_name || ': ' || text FROM search_fts WHERE meeting_id = 'm1'"
  return { db, indexed: () => db.rawDb().prepare(query).pluck().all() }
}

test('a save replaces the turns and hides a silenced speaker until an undo', () => {
  const { db, indexed } = setUp(2, 2, { participantIds: ['s1', 's2', 'guest'] })

  // Turn 2 is dropped and turn 1 goes to `s2`, which leaves `s1` silent. The turns are also out of
  // number order, to show that the saved order is kept.
  const segments = [turn(3, 's2'), { ...turn(1, 's2'), ai: true as const }]
  const saved = db.saveTranscript('m1', segments)
  expect(saved).toMatchObject({ segments, participantIds: ['s2', 'guest'] })
  expect(indexed()).toEqual(['Спикер 2: Реплика 3', 'Спикер 2: Реплика 1'])
  expect(db.projectOverview('Без проекта')[0]?.participants).toEqual(['s2', 'guest'])

  // `s1` still has its speaker row, so it can speak again. It comes last because the earlier
  // participants keep their places.
  expect(db.saveTranscript('m1', [turn(1), turn(2)]).participantIds).toEqual(['s2', 'guest', 's1'])
})

test('a save with an unknown speaker or a ninth one is refused and writes nothing', () => {
  // Nine speakers exist but eight speak, which is just within the limit. Turn 9 would make the
  // ninth speak.
  const { db } = setUp(9, 8)
  const before = db.require('m1')

  expect(() => db.saveTranscript('m1', [turn(1, 'sX')])).toThrow(
    'saveTranscript: unknown speakerId "sX" for meeting m1',
  )
  expect(() => db.saveTranscript('m1', [...before.segments, turn(9)])).toThrow(
    'saveTranscript: 9 speakers exceed MAX_PARTICIPANTS 8 for meeting m1',
  )
  expect(db.get('m1')).toEqual(before)
  expect(db.saveTranscript('m1', before.segments).participantIds).toHaveLength(8)
})

test('a document keeps its participants and takes no new speaker', () => {
  const { db } = setUp(1, 1, { kind: 'note', participantIds: [] })
  expect(db.saveTranscript('m1', [turn(1)]).participantIds).toEqual([])
  expect(() => db.createSpeaker('m1')).toThrow('createSpeaker: meeting m1 is a note')
})

// The number follows the speakers that exist, the colour does not: with eight speakers of whom one
// speaks, the ninth gets the second colour.
test.each([
  { speakers: 0, speaking: 0, n: 1, color: PALETTE[0] },
  { speakers: 2, speaking: 2, n: 3, color: PALETTE[2] },
  { speakers: 8, speaking: 1, n: 9, color: PALETTE[1] },
  { speakers: 7, speaking: 7, n: 8, color: PALETTE[2] },
])('after $speakers speakers, $speaking of them speaking, comes number $n', (row) => {
  const { meeting, speaker } = setUp(row.speakers, row.speaking).db.createSpeaker('m1')
  expect(speaker).toEqual({ id: `s${row.n}`, name: `Спикер ${row.n}`, color: row.color })
  expect(meeting.speakers.at(-1)).toMatchObject(speaker)
  expect(meeting.participantIds).not.toContain(speaker.id)
})

test('numbers the ids and names of new speakers apart, and stops at eight who speak', () => {
  const { db } = setUp(8)
  expect(() => db.createSpeaker('m1')).toThrow('createSpeaker: meeting m1 already has 8 speakers')

  // The rename frees the name with number 8 while the id `s8` stays taken, so the next speaker
  // gets `s9` with the freed name. The merge brings those who speak down to seven, which makes
  // room.
  db.renameSpeaker('m1', 's8', 'Анна')
  db.mergeSpeakers('m1', 's1', 's2')
  expect(db.createSpeaker('m1').speaker).toMatchObject({ id: 's9', name: 'Спикер 8' })
})

test('an edit, a rename and a merge reach the search rows, and no other meeting', () => {
  const { db, indexed } = setUp(3, 0, { segments: [{ ...turn(1), ai: true }, turn(2), turn(3)] })
  // Has speakers with the same ids, so a statement that did not filter by meeting would change it
  // too.
  const other = db.add(aMeeting({ id: 'm2', speakers: [speaker(1), speaker(2)] }))

  expect(db.editSegment('m1', 'g1', 'Поправка').segments[0]).not.toHaveProperty('ai')
  expect(indexed()[0]).toBe('Спикер 1: Поправка')
  const renamed = db.renameSpeaker('m1', 's1', 'Анна Ли')
  expect(indexed()[0]).toBe('Анна Ли: Поправка')
  // Merging a speaker into itself, or into one that does not exist, leaves the meeting as it was.
  expect(db.mergeSpeakers('m1', 's2', 's2')).toEqual(renamed)
  expect(db.mergeSpeakers('m1', 's2', 's9')).toEqual(renamed)

  expect(db.mergeSpeakers('m1', 's2', 's1')).toMatchObject({
    speakers: [{ id: 's1' }, { id: 's3' }],
    participantIds: ['s1', 's3'],
  })
  expect(indexed()).toEqual(['Анна Ли: Поправка', 'Анна Ли: Реплика 2', 'Спикер 3: Реплика 3'])
  expect(db.get('m2')).toEqual(other)
})
