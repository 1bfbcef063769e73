/*
 * Opens real database files in temporary folders and checks what an open does to them: bringing
 * old layouts up to date, clearing interrupted jobs, refusing damaged or newer files, and
 * rewriting a file that still holds deleted text. A test prepares the state of an earlier run with
 * raw SQL, through the store or by changing the file's bytes, and then calls `openTestDb` on the
 * same folder, which plays the next start. Where the first connection stays open, it serves to
 * look at what the second open has committed.
 */
import fs from 'node:fs'
import path from 'node:path'
import Database from 'better-sqlite3'
import { expect, test, vi } from 'vitest'
import { openTestDb } from '../../../../test/support/archive/testStores.ts'
import { aMeeting } from '../../../../test/support/builders.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { stemForIndex } from '../search/text/tokenize.ts'
import { vectorKey } from '../tables/searchRows.ts'
import type { Connection } from './sqlite.ts'

const TEXT = 'Обсудили бюджет на апрель'

/**
 * Has no `meta` table, so `versionOf` gives 0 and each migration step runs on it. The single
 * meeting, speaker and segment are there to see that the derived columns and the search index are
 * filled from existing rows.
 */
const FIRST_LAYOUT = `
  CREATE TABLE meetings (
    id TEXT PRIMARY KEY, title TEXT NOT NULL, date TEXT NOT NULL, date_label TEXT NOT NULL,
    grp TEXT NOT NULL, time TEXT NOT NULL, duration_min INTEGER NOT NULL, source TEXT NOT NULL,
    project TEXT NOT NULL, tags TEXT NOT NULL, participant_ids TEXT NOT NULL,
    summary_generated INTEGER NOT NULL DEFAULT 0, summary_md TEXT);
  CREATE TABLE speakers (id, meeting_id, name, color, person_id, PRIMARY KEY (id, meeting_id));
  CREATE TABLE segments (id, meeting_id, speaker_id, tc, text, ai, PRIMARY KEY (id, meeting_id));
  CREATE TABLE agent_conversations (id PRIMARY KEY, title, created_at, updated_at, project_id);
  CREATE TABLE agent_messages (
    id PRIMARY KEY, conversation_id, seq, question, answer, citations_json, scope_meeting_id,
    created_at);
  CREATE VIRTUAL TABLE search_fts USING fts5(meeting_id, project, speaker_name, tc, text);
  INSERT INTO meetings VALUES
    ('m1', 'Старая встреча', '2025-04-01', '', '', '', 5, '', 'Архив', '["Релиз"]', '["s1"]', 0, NULL);
  INSERT INTO speakers VALUES ('s1', 'm1', 'Докладчик', '#C9A24B', NULL);
  INSERT INTO segments VALUES ('g1', 'm1', 's1', '00:00', '${TEXT}', 0);
  INSERT INTO search_fts VALUES ('m1', 'Архив', 'Докладчик', '00:00', '${TEXT}');`

/**
 * `INSERT OR REPLACE` lets this set the first version of a file as well as overwrite a later one.
 * The newest step is 14, so 1000 makes a file look too new, and 13 makes step 14 run once more.
 */
const version = (n: number) => `INSERT OR REPLACE INTO meta VALUES ('schema_version', '${n}');`
/**
 * The default of an added column also applies to the row that exists, which spares an UPDATE. The
 * index row is wrong on purpose: it holds the project's name and unstemmed text, so the row
 * expected below can only come from an index that was built anew.
 */
const SECOND_LAYOUT = `${FIRST_LAYOUT}
  CREATE TABLE meta (key TEXT PRIMARY KEY, value TEXT);
  ALTER TABLE speakers ADD COLUMN name_lc DEFAULT 'докладчик';
  DROP TABLE search_fts;
  CREATE VIRTUAL TABLE search_fts USING fts5(meeting_id, project, speaker_name, tc, text, text_stem);
  INSERT INTO search_fts VALUES ('m1', 'Архив', 'Докладчик', '00:00', '${TEXT}', '${TEXT}');
  ${version(2)}`
/**
 * Steps 2 to 6 are skipped at this version, so the columns they add must be in the file already.
 * The first step to run is 8.
 */
const SEVENTH_LAYOUT = `${SECOND_LAYOUT}
  ALTER TABLE speakers ADD COLUMN name_stem DEFAULT 'докладчик';
  ALTER TABLE meetings ADD COLUMN title_lc DEFAULT 'старая встреча';
  ALTER TABLE agent_messages ADD COLUMN attached_meetings_json;
  ALTER TABLE agent_conversations ADD COLUMN account_email;
  ${version(7)}`
/**
 * `started_at_utc` is what step 8 adds. The first step to run on this file is 10.
 */
const NINTH_LAYOUT = `${SEVENTH_LAYOUT} ALTER TABLE meetings ADD COLUMN started_at_utc; ${version(9)}`

function olderFile(sql: string): string {
  const dbDir = tempDir()
  new Database(path.join(dbDir, 'index.db')).exec(sql).close()
  return dbDir
}

/**
 * Compares names only, in sorted order. ALTER TABLE puts a column at the end of its table, so a
 * migrated file and a new one may differ in the order of their columns.
 */
const ALL_COLUMNS = `
  SELECT t.name, c.name FROM sqlite_master t, pragma_table_info(t.name) c
  WHERE t.type = 'table' ORDER BY 1, 2`

const rows = (db: Connection, sql: string) => db.prepare(sql).raw().all()
const modeOf = (...names: string[]) => fs.statSync(path.join(...names)).mode & 0o777

test.each([
  ['unversioned', FIRST_LAYOUT],
  ['version 2', SECOND_LAYOUT],
  ['version 7', SEVENTH_LAYOUT],
  ['version 9', NINTH_LAYOUT],
])('brings a file that is %s up to date, once', (_age, layout) => {
  const dbDir = olderFile(layout)
  const store = openTestDb({ dbDir })
  const db = store.rawDb()

  // A new file passes through the same steps, which makes it the measure for the migrated one,
  // down to the rows of `meta`.
  const fresh = openTestDb().rawDb()
  expect(rows(db, 'SELECT * FROM meta')).toEqual(rows(fresh, 'SELECT * FROM meta'))
  expect(rows(db, ALL_COLUMNS)).toEqual(rows(fresh, ALL_COLUMNS))
  // `addUnversionedColumns` writes 'done' into `diarization_status` alone. `kind` and
  // `transcript_status` are added without a value, so their expectations cover the reading of
  // NULL.
  expect(store.get('m1')).toMatchObject({
    kind: 'meeting',
    diarizationStatus: 'done',
    transcriptStatus: 'done',
    notes: [],
  })
  expect(rows(db, "SELECT * FROM search_fts('бюджет')")).toEqual([
    ['m1', null, 'Докладчик', '00:00', TEXT, stemForIndex(TEXT)],
  ])
  // Each of the three tables holds one row, so the join without a condition gives exactly one.
  expect(
    rows(db, 'SELECT title_lc, name_lc, name_stem, tag_lc FROM meetings, speakers, meeting_tags'),
  ).toEqual([['старая встреча', 'докладчик', 'докладчик', 'релиз']])

  // SQLite changes `data_version` for a connection only when another one has committed. The same
  // number after a second open thus proves that this open wrote nothing.
  const commitsOfOthers = () => db.pragma('data_version', { simple: true })
  const before = commitsOfOthers()
  openTestDb({ dbDir })
  expect(commitsOfOthers()).toBe(before)

  // The index row can only go if the migrated file links it to its meeting.
  store.deleteMeeting('m1')
  expect(rows(db, 'SELECT * FROM search_fts')).toEqual([])
})

test('resets only the jobs that were running when Kelo stopped', () => {
  const dbDir = tempDir()
  const first = openTestDb({ dbDir })
  // Each meeting has one running job and one that has ended, so a reset that touched the wrong
  // column or row would show.
  first.add(aMeeting({ id: 'm2', transcriptStatus: 'running', diarizationStatus: 'done' }))
  first.add(aMeeting({ id: 'm1', transcriptStatus: 'error', diarizationStatus: 'running' }))
  first.close()

  expect(openTestDb({ dbDir }).list()).toMatchObject([
    { transcriptStatus: 'none', diarizationStatus: 'done' },
    { transcriptStatus: 'error', diarizationStatus: 'none' },
  ])
})

test('creates its files owner-only and leaves the mode of existing ones alone', () => {
  // The subfolder does not exist yet. `connect` would leave the mode of the temporary folder
  // itself as it is.
  const dbDir = path.join(tempDir(), 'profile')
  const store = openTestDb({ dbDir })
  expect(modeOf(dbDir)).toBe(0o700)
  // The three are `index.db` and its `-wal` and `-shm` companions. The store has to be open here,
  // since SQLite removes the companions with the last connection.
  expect(fs.readdirSync(dbDir).map((name) => modeOf(dbDir, name))).toEqual([0o600, 0o600, 0o600])
  store.close()

  fs.chmodSync(path.join(dbDir, 'index.db'), 0o644)
  openTestDb({ dbDir })
  expect(modeOf(dbDir, 'index.db')).toBe(0o644)
})

test('drops calendar connections of the earlier format with their events, and only those', () => {
  const dbDir = tempDir()
  const db = openTestDb({ dbDir }).rawDb()
  const addEvent = `INSERT INTO calendar_events
    (connection_id, event_id, title, start_utc, end_utc, status, show_as)
    VALUES ('c1', 'e1', 'Синк', '', '', 'confirmed', 'busy')`
  // The `provider` column is the mark by which `migrateEventCache` knows the earlier format.
  db.exec(`
    DROP TABLE calendar_connections;
    CREATE TABLE calendar_connections (connection_id, provider);
    INSERT INTO calendar_connections VALUES ('c1', 'mail');
    ${addEvent}`)

  openTestDb({ dbDir })
  // The earlier table has no `address_key`, so this query also fails if the table was not
  // replaced.
  expect(rows(db, 'SELECT address_key FROM calendar_connections')).toEqual([])
  expect(rows(db, 'SELECT * FROM calendar_events')).toEqual([])

  // The same key would clash if the first event were still there. No connection `c1` exists any
  // more, yet the event must survive an open that finds the current format.
  db.exec(addEvent)
  openTestDb({ dbDir })
  expect(rows(db, 'SELECT event_id FROM calendar_events')).toEqual([['e1']])
})

test('works without sqlite-vec, and later drops the vectors that went stale meanwhile', () => {
  const dbDir = tempDir()
  const first = openTestDb({ dbDir })
  const insertVec = first.rawDb().prepare(
    `INSERT INTO search_vec (project, segment_id, meeting_id, embedding)
       VALUES ('Без проекта', ?, ?, zeroblob(1536))`,
  )
  for (const id of ['edited', 'deleted', 'untouched']) {
    first.add(aMeeting({ id }))
    insertVec.run(vectorKey(id, 'g1'), id)
  }
  // The vectors were inserted past the store, so their segments have to be marked by hand.
  first.rawDb().exec('UPDATE search_rows SET has_vector = 1').close()

  // Fails a single call. The second open goes without vectors, and the third loads the extension
  // again.
  vi.spyOn(Database.prototype, 'loadExtension').mockImplementationOnce(() => {
    throw new Error('blocked')
  })
  const second = openTestDb({ dbDir })
  expect(second.vectorSearchEnabled()).toBe(false)
  second.editSegment('edited', 'g1', 'Другой текст')
  second.deleteMeeting('deleted')
  second.close()

  const third = openTestDb({ dbDir })
  expect(rows(third.rawDb(), 'SELECT meeting_id FROM search_vec')).toEqual([['untouched']])
  third.deleteProject('Без проекта')
  expect(rows(third.rawDb(), 'SELECT meeting_id FROM search_vec')).toEqual([])
})

test('writes nothing more into an archive whose damage only its lists come upon', () => {
  const dbDir = tempDir()
  const first = openTestDb({ dbDir })
  for (let n = 0; n < 40; n += 1) {
    // 30,000 characters do not fit into a page of 4096 bytes, so SQLite continues the text on
    // overflow pages. The `count(*)` in `assertReadable` does not follow these.
    const decisions = n === 30 ? [{ id: 'd1', text: '.'.repeat(30_000) }] : []
    // Rows of some 900 bytes spread the 40 meetings over several pages, and the number in brackets
    // makes one of them easy to find.
    first.add(aMeeting({ id: `m${n}`, summaryMd: `<${n}>${' '.repeat(900)}`, decisions }))
  }
  first.rawDb().exec("INSERT INTO projects VALUES ('<project>', 0)")
  first.close()
  const file = path.join(dbDir, 'index.db')
  const sound = fs.readFileSync(file)
  // Starts from the sound bytes each time, so damages do not add up. A text at byte 10,000 lies on
  // page 2, and bytes 8192 to 12,287 are overwritten.
  function damagePageOf(text: string, at = sound.indexOf(text)): void {
    const page = Math.floor(at / 4096)
    fs.writeFileSync(file, Buffer.from(sound).fill('x', page * 4096, (page + 1) * 4096))
  }

  damagePageOf('<20>')
  expect(() => openTestDb({ dbDir })).toThrow(`${file} cannot be read`)

  // An overflow page holds a pointer of 4 bytes and up to 4092 bytes of text, while the part of a
  // row beside its other cells is shorter. A run of 4090 dots is therefore found on an overflow
  // page only, and the open succeeds.
  damagePageOf('.'.repeat(4090))
  const store = openTestDb({ dbDir })
  expect(() => store.list()).toThrow(`${file} cannot be read`)
  // The read has to come first: it is what comes upon the damage, and from then on the connection
  // refuses to write.
  expect(() => store.add(aMeeting({ id: 'new' }))).toThrow('readonly')
  store.close()

  // The index of the names comes after their table.
  damagePageOf('<project>', sound.lastIndexOf('<project>'))
  // `NOT INDEXED` keeps the check at opening away from this page, so only the list of projects
  // reads it.
  const other = openTestDb({ dbDir })
  expect(() => other.listProjects()).toThrow(`${file} cannot be read`)
  expect(() => other.createProject('new')).toThrow('readonly')
})

test.each<[string, string, (file: string) => void]>([
  [
    'a damaged archive',
    '',
    // Only a look at the row itself finds this.
    (file) => {
      // The bytes before the key's text belong to the record's header, which gives the types and
      // lengths of its values. Counting rows does not decode it; `isFromNewerVersion` does.
      const bytes = fs.readFileSync(file)
      const row = bytes.indexOf('schema_version')
      fs.writeFileSync(file, bytes.fill(0xff, row - 4, row))
    },
  ],
  ['an archive of a newer Kelo', version(1000), () => {}],
])('leaves %s as it is, with the commits that wait beside it', (_, sql, damage) => {
  const first = openTestDb()
  // Empties the WAL into `index.db`, so that the meeting and the SQL that follow are in the WAL
  // alone.
  first.rawDb().pragma('wal_checkpoint(TRUNCATE)')
  first.add(aMeeting())
  first.rawDb().exec(sql)
  const dbDir = tempDir()
  // Copied while the first connection is open, as closing it would move the WAL into the file. The
  // copies look like what a crash leaves.
  const files = ['index.db', 'index.db-wal'].map((name) => {
    const copy = path.join(dbDir, name)
    fs.copyFileSync(path.join(path.dirname(first.rawDb().name), name), copy)
    return copy
  })
  const [file = ''] = files
  damage(file)

  // Latin-1 maps each byte to one character, so equal strings mean equal files.
  const contents = () => files.map((name) => fs.readFileSync(name, 'latin1'))
  const before = contents()
  expect(() => openTestDb({ dbDir })).toThrow(`${file} cannot be read`)
  expect(contents()).toEqual(before)
})

test('cleans an archive once whose deleted rows were not overwritten', () => {
  const dbDir = tempDir()
  const first = openTestDb({ dbDir })
  for (const id of ['m1', 'm2']) first.add(aMeeting({ id, summaryMd: `Summary of ${id}` }))
  // `connect` turns this on, and with it the deleted summary would be overwritten at once.
  first.rawDb().pragma('secure_delete = OFF')
  first.deleteMeeting('m1')
  // Takes the file back to before step 14. That step finds no `due_erasures` table, marks the file
  // for a vacuum, and `vacuumOnce` rebuilds it without the free space.
  first.rawDb().exec(version(13)).close()
  const summaries = () =>
    fs.readFileSync(path.join(dbDir, 'index.db'), 'latin1').match(/Summary of m\d/g)
  expect(summaries()).toHaveLength(2)

  // The close matters too: VACUUM writes through the WAL, and the check reads only `index.db`.
  openTestDb({ dbDir }).close()
  expect(summaries()).toEqual(['Summary of m2'])
})
