/*
 * Checks storing, listing, replacing, deleting and seeding of meetings through the opened store.
 * Several tests look past the public methods into the search and tag tables, because those hold
 * copies that must stay in step with the meeting. Others damage a column or make a write fail on
 * purpose, to show that a bad value costs only itself and that a failed edit leaves the old state
 * whole.
 */
import { expect, test } from 'vitest'
import { openTestDb } from '../../../../test/support/archive/testStores.ts'
import { aMeeting, aSegment, aSpeaker } from '../../../../test/support/builders.ts'
import type { MeetingStoreDb } from '../meetingStoreDb.ts'

/**
 * Returns the first column of the rows as a plain list, which keeps the table checks below short.
 */
const column = (db: MeetingStoreDb, sql: string) => db.rawDb().prepare(sql).pluck().all()
const ids = (records: { id: string }[]) => records.map((record) => record.id)

test('reads back what was added, in the order given and with no field for what is absent', () => {
  const db = openTestDb()
  const meeting = aMeeting({
    tags: ['Релиз'],
    speakers: [aSpeaker({ id: 's2', personId: 'p1' }), aSpeaker({ personId: null })],
    segments: [aSegment({ id: 'g2', ai: true }), aSegment()],
    decisions: [
      { id: 'd2', text: 'Выпускаем', ai: true },
      { id: 'd1', text: 'В пятницу' },
    ],
    notes: [{ id: 'n1', text: 'Срок', type: 'task', atSec: 5 }],
    summaryMd: '',
    participantCount: 2,
    startedAtUtc: '2026-09-22T07:00:00.000Z',
  })
  db.add(meeting)
  // Added before m1 is read back: were segments or speakers keyed by their own id alone, this
  // meeting would take over those of m1.
  db.add(aMeeting({ id: 'same-segment-and-speaker-ids' }))

  // The meeting given lacks these fields, and reading fills them in. The strict comparison also
  // fails on a field that is present but undefined.
  const defaults = { project: 'Без проекта', kind: 'meeting', transcriptStatus: 'done' }
  expect(db.get('m1')).toStrictEqual({ ...meeting, ...defaults })
  expect(db.get('missing')).toBeUndefined()
  expect(() => db.renameMeeting('missing', 'Синк')).toThrow('Meeting not found: missing')
})

test('lists newest first, and a project by its exact name', () => {
  const db = openTestDb()
  db.add(aMeeting({ id: 'm2', project: 'Релиз' }))
  db.add(aMeeting({ id: 'untimed', time: '', project: 'релиз' }))
  db.add(aMeeting({ id: 'm0', date: '2026-09-23', time: '01:00–01:30' }))
  db.add(aMeeting({ id: 'm3', project: 'Релиз' }))
  db.add(aMeeting({ id: 'm1', time: '14:00–14:30' }))

  // The later date wins although 01:00 is an early hour, and an empty time comes after the timed
  // meetings. Between m3 and m2, which have the same date and time, the one added later leads.
  expect(ids(db.list())).toEqual(['m0', 'm1', 'm3', 'm2', 'untimed'])
  expect(db.newestTitles(3).map(({ id }) => id)).toEqual(['m0', 'm1', 'm3'])
  // The project spelled in lower case is a different one, so its meeting stays out.
  expect(ids(db.list('Релиз'))).toEqual(['m3', 'm2'])
})

test('adding an id again replaces everything but the share mark', () => {
  const db = openTestDb()
  db.add(aMeeting({ tags: ['старый'] }))
  db.markShared('m1', '2026-09-22T12:00:00.000Z', 2)

  // Both tags are the same once trimmed and compared without case, so one is kept, in the spelling
  // that came first.
  const again = db.add(aMeeting({ title: 'Заново', segments: [], tags: [' Новый ', 'новый'] }))
  expect(again).toMatchObject({ title: 'Заново', segments: [], lastSharedCount: 2 })
  // The new version has no segments, so no text of the old one may remain searchable.
  expect(column(db, 'SELECT text FROM search_fts')).toEqual([])
  expect(column(db, 'SELECT tag FROM meeting_tags')).toEqual(['Новый'])
  expect(db.add(aMeeting({ id: 'm2' }))).not.toHaveProperty('lastSharedAt')
})

test('damaged JSON costs only what is damaged', () => {
  const db = openTestDb()
  db.add(aMeeting())
  // Three kinds of damage: text that is not JSON, an object in place of a list, and a list of four
  // entries of which only the first is a complete note.
  db.rawDb().exec(`UPDATE meetings SET tags = '{not json', participant_ids = '{}',
    notes = '[{"id":"n1","text":"Цела"},{"id":"n2"},null,5]'`)

  const notes = [{ id: 'n1', text: 'Цела' }]
  expect(db.get('m1')).toMatchObject({ tags: [], participantIds: [], notes })
})

test.each<[string, (db: MeetingStoreDb) => unknown]>([
  ['add', (db) => db.add(aMeeting({ title: 'Другая' }))],
  ['setProject', (db) => db.setProject('m1', 'Релиз')],
  ['setTags', (db) => db.setTags('m1', ['новый'])],
  ['renameSpeaker', (db) => db.renameSpeaker('m1', 's1', 'Анна')],
  ['editSegment', (db) => db.editSegment('m1', 'g1', 'Другой текст')],
  ['completeTranscript', (db) => db.completeTranscript('m1', [aSegment()], [], 7)],
])('%s changes nothing when its search rows cannot be written', (_name, edit) => {
  const db = openTestDb()
  const before = db.add(aMeeting())
  // Both tables are blocked because the edits differ in what they rewrite: setTags renews the tag
  // rows, while setProject renews the search rows.
  for (const table of ['search_rows', 'meeting_tags']) {
    db.rawDb().exec(`CREATE TRIGGER full_${table} BEFORE INSERT ON ${table}
      BEGIN SELECT RAISE(ABORT, 'disk full'); END`)
  }

  expect(() => edit(db)).toThrow('disk full')
  // The edits may already have written to the meeting when the trigger stops them, so this holds
  // only if everything is rolled back together.
  expect(db.get('m1')).toEqual(before)
  expect(column(db, 'SELECT text FROM search_fts')).toEqual([aSegment().text])
})

test('lists created and carried projects once, and deletes one with all its rows', () => {
  const db = openTestDb()
  db.add(aMeeting({ id: 'm1', project: 'alpha', tags: ['тег'] }))
  db.add(aMeeting({ id: 'm2' }))
  // A meeting already carries this project, so creating it must not list it twice.
  db.createProject('alpha')
  db.createProject('Beta')
  // Names that differ in case alone are separate projects, so the rename does not merge them.
  expect(db.renameProject('Beta', 'Alpha')).toEqual(['Alpha', 'alpha', 'Без проекта'])

  expect(db.deleteProject('alpha')).toEqual(['Alpha', 'Без проекта'])
  for (const table of ['speakers', 'segments', 'search_fts', 'search_rows']) {
    // One row of m2 is left in each table, so the deletion took the rows of m1 and no others.
    expect(column(db, `SELECT meeting_id FROM ${table}`)).toEqual(['m2'])
  }
  expect(column(db, 'SELECT tag FROM meeting_tags')).toEqual([])
})

test('seeds only an empty database, wholly or not at all, and toggles its tasks', () => {
  const db = openTestDb()
  const task = { id: 't1', meetingId: 'm1', text: 'Отчёт', done: false }
  // The task points to a meeting that is not among the seeds. Had m1 stayed behind after this
  // failure, the next call would find a meeting and return false.
  expect(() => db.seedIfEmpty([aMeeting()], [{ ...task, meetingId: 'm9' }])).toThrow('FOREIGN KEY')
  expect(db.seedIfEmpty([aMeeting()], [task])).toBe(true)
  expect(db.seedIfEmpty([aMeeting({ id: 'm2' })], [])).toBe(false)

  expect(db.toggleTask('t1')).toEqual([{ ...task, assigneeId: null, due: null, done: true }])
  expect(db.toggleTask('t1')).toMatchObject([{ done: false }])
})
