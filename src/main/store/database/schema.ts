/*
 * Holds the SQL that lays out the index database, split by when it can run. `bringUpToDate` runs
 * `SCHEMA` before the migrations, and `IF NOT EXISTS` leaves an existing table as it is, so a new
 * column reaches older files only through a migration step. The full-text table stands apart
 * because `resetFullText` creates it again, and the vector table because its module must be loaded
 * first. `BOOKKEEPING_SCHEMA` needs the migrated layout: it indexes `meetings.folder`, which
 * `SCHEMA` does not create. It also brings `search_rows`, whose absence makes the store index
 * every transcript anew.
 */
import { EMBEDDING_DIM } from '@kelo/shared-types'
import { DEFAULT_PROJECT_NAME } from '../../../shared/meetings/projects.ts'

/** Older versions filled `project`, where a renamed one's former name would stay readable. */
export const SEARCH_FTS_DDL = `
  CREATE VIRTUAL TABLE IF NOT EXISTS search_fts USING fts5(
    meeting_id UNINDEXED,
    project UNINDEXED,
    speaker_name UNINDEXED,
    tc UNINDEXED,
    text,
    text_stem,
    tokenize = 'unicode61'
  );`

/**
 * Not a part of `SCHEMA`, which must also run where sqlite-vec does not load. `segment_id` holds
 * the segment's `vectorKey`, and `project` its project's partition, which no renaming changes. The
 * module moves that column to the front, so always name columns.
 */
export const SEARCH_VEC_DDL = `
  CREATE VIRTUAL TABLE IF NOT EXISTS search_vec USING vec0(
    project TEXT PARTITION KEY,
    segment_id TEXT PRIMARY KEY,
    meeting_id TEXT,
    embedding float[${EMBEDDING_DIM}]
  );`

/**
 * Runs at every open; the migrations add the remaining columns of `meetings`.
 *
 * Columns ending in `_lc` hold a lower-cased copy, because SQLite's `lower()` folds only ASCII.
 * Speakers, segments, decisions and tasks are kept in the order of their rowids.
 */
export const SCHEMA = `
  PRAGMA journal_mode = WAL;
  PRAGMA foreign_keys = ON;
  -- SQLite's own default. The driver lowers it, which lets a power cut take back the last commits.
  PRAGMA synchronous = FULL;

  CREATE TABLE IF NOT EXISTS meetings (
    id TEXT PRIMARY KEY,
    title TEXT NOT NULL,
    title_lc TEXT,
    date TEXT NOT NULL,
    date_label TEXT NOT NULL,
    grp TEXT NOT NULL,
    time TEXT NOT NULL,
    duration_min INTEGER NOT NULL,
    source TEXT NOT NULL,
    project TEXT NOT NULL DEFAULT '${DEFAULT_PROJECT_NAME}',
    tags TEXT NOT NULL DEFAULT '[]',
    participant_ids TEXT NOT NULL DEFAULT '[]',
    notes TEXT NOT NULL DEFAULT '[]',
    summary_generated INTEGER NOT NULL DEFAULT 0,
    summary_md TEXT,
    diarization_status TEXT,
    participant_count INTEGER,
    transcript_status TEXT,
    kind TEXT
  );

  CREATE TABLE IF NOT EXISTS speakers (
    id TEXT NOT NULL,
    meeting_id TEXT NOT NULL REFERENCES meetings(id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    color TEXT NOT NULL,
    person_id TEXT,
    name_lc TEXT,
    name_stem TEXT,
    PRIMARY KEY (id, meeting_id)
  );

  CREATE TABLE IF NOT EXISTS segments (
    id TEXT NOT NULL,
    meeting_id TEXT NOT NULL REFERENCES meetings(id) ON DELETE CASCADE,
    speaker_id TEXT NOT NULL,
    tc TEXT NOT NULL,
    text TEXT NOT NULL,
    ai INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (id, meeting_id)
  );

  CREATE TABLE IF NOT EXISTS decisions (
    id TEXT NOT NULL,
    meeting_id TEXT NOT NULL REFERENCES meetings(id) ON DELETE CASCADE,
    text TEXT NOT NULL,
    ai INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (id, meeting_id)
  );

  CREATE TABLE IF NOT EXISTS tasks (
    id TEXT PRIMARY KEY,
    meeting_id TEXT NOT NULL REFERENCES meetings(id) ON DELETE CASCADE,
    text TEXT NOT NULL,
    assignee_id TEXT,
    due TEXT,
    done INTEGER NOT NULL DEFAULT 0
  );

  CREATE TABLE IF NOT EXISTS projects (
    name TEXT PRIMARY KEY,
    created_at INTEGER NOT NULL
  );

  CREATE TABLE IF NOT EXISTS meeting_tags (
    meeting_id TEXT NOT NULL REFERENCES meetings(id) ON DELETE CASCADE,
    tag TEXT NOT NULL,
    tag_lc TEXT NOT NULL,
    PRIMARY KEY (meeting_id, tag_lc)
  );
  CREATE INDEX IF NOT EXISTS idx_meeting_tags_lc ON meeting_tags(tag_lc);

  CREATE TABLE IF NOT EXISTS meta (
    key TEXT PRIMARY KEY,
    value TEXT
  );

  ${SEARCH_FTS_DDL}

  CREATE TABLE IF NOT EXISTS agent_conversations (
    id TEXT PRIMARY KEY,
    title TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    project_id TEXT,
    account_email TEXT
  );

  CREATE TABLE IF NOT EXISTS agent_messages (
    id TEXT PRIMARY KEY,
    conversation_id TEXT NOT NULL REFERENCES agent_conversations(id) ON DELETE CASCADE,
    seq INTEGER NOT NULL,
    question TEXT NOT NULL,
    answer TEXT NOT NULL,
    citations_json TEXT NOT NULL,
    scope_meeting_id TEXT,
    attached_meetings_json TEXT,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_agent_messages_conv ON agent_messages(conversation_id, seq);`

/**
 * Each name becomes a temporary trigger, so deleting a project fires `erase_projects`, which
 * removes `erased_at` from `meta`. The missing row is the mark, and a deletion that is rolled back
 * brings it back. Further deletions find nothing to remove and change nothing. Speakers, segments
 * and chat messages need no entry, as they go with their meeting or conversation. The tables must
 * exist before the triggers are made, and a connection can run the statements only once, since
 * they have no `IF NOT EXISTS`. A connection without them deletes rows and leaves no mark.
 */
const ERASED_TABLES = ['meetings', 'projects', 'agent_conversations', 'calendar_connections']

/**
 * A deletion makes an erasure due, in its own commit. These triggers last as long as the connection:
 * one that is kept in the file would stay as the version that made it wrote it.
 */
export const ERASURE_TRIGGERS = ERASED_TABLES.map(
  (table) => `
    CREATE TEMP TRIGGER erase_${table} AFTER DELETE ON main.${table}
    BEGIN DELETE FROM meta WHERE key = 'erased_at'; END;`,
).join('')

/** Indexes and bookkeeping outside the versioned layout, created at every open where absent. */
export const BOOKKEEPING_SCHEMA = `
  -- The keys of these tables begin with the row's own id, so without an index every read or
  -- deletion of one meeting would scan the whole library.
  CREATE INDEX IF NOT EXISTS idx_speakers_meeting ON speakers(meeting_id);
  CREATE INDEX IF NOT EXISTS idx_segments_meeting ON segments(meeting_id);
  CREATE INDEX IF NOT EXISTS idx_decisions_meeting ON decisions(meeting_id);
  CREATE INDEX IF NOT EXISTS idx_tasks_meeting ON tasks(meeting_id);

  -- Tells whether a speaker owns a segment without reading the transcript.
  CREATE INDEX IF NOT EXISTS idx_segments_speaker ON segments(meeting_id, speaker_id);

  CREATE INDEX IF NOT EXISTS idx_meetings_recency ON meetings(date, time, id);
  CREATE INDEX IF NOT EXISTS idx_meetings_project ON meetings(project, date, time, id);
  CREATE INDEX IF NOT EXISTS idx_meetings_folder ON meetings(folder);
  -- Answers a search for each matching segment, without reading the meeting with its summary.
  CREATE INDEX IF NOT EXISTS idx_meetings_match ON meetings(id, project, date, time);

  -- One row per segment. Neither virtual table can look up a meeting's rows, or tell which
  -- segments have no vector yet, without a full scan; this table does both for them.
  CREATE TABLE IF NOT EXISTS search_rows (
    fts_rowid INTEGER PRIMARY KEY,
    meeting_id TEXT NOT NULL,
    segment_id TEXT NOT NULL,
    has_vector INTEGER NOT NULL DEFAULT 0,
    UNIQUE (meeting_id, segment_id)
  );
  CREATE INDEX IF NOT EXISTS idx_search_rows_pending ON search_rows(meeting_id) WHERE has_vector = 0;

  -- Meetings whose vectors were due to go while sqlite-vec was not loaded.
  CREATE TABLE IF NOT EXISTS stale_vectors (
    meeting_id TEXT PRIMARY KEY
  );

  -- Folder moves that were asked for and have not ended yet, oldest first.
  CREATE TABLE IF NOT EXISTS folder_moves (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    meeting_id TEXT NOT NULL REFERENCES meetings(id) ON DELETE CASCADE,
    folder TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_folder_moves_meeting ON folder_moves(meeting_id);

  -- The folders of deleted meetings that are not known to be gone yet. A folder's name would tell
  -- the meeting's title, so only its digest is kept.
  CREATE TABLE IF NOT EXISTS folder_removals (
    folder TEXT PRIMARY KEY,
    meeting_id TEXT NOT NULL
  );

  -- The meetings whose folder is still to be made ("new"), and those for which an edit has made
  -- another one, because the one with their files was out of sight ("remade").
  CREATE TABLE IF NOT EXISTS unsure_folders (
    meeting_id TEXT PRIMARY KEY REFERENCES meetings(id) ON DELETE CASCADE,
    state TEXT NOT NULL
  );

  -- Meetings whose files may be behind. The first transcript waits here for its own file, since
  -- edits replace the segments.
  CREATE TABLE IF NOT EXISTS due_meetings (
    meeting_id TEXT PRIMARY KEY REFERENCES meetings(id) ON DELETE CASCADE,
    raw_transcript TEXT
  );

  -- Projects whose page is to be written, or whose folder vacated. Each change makes a new id.
  CREATE TABLE IF NOT EXISTS due_projects (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    project TEXT NOT NULL UNIQUE,
    task TEXT NOT NULL
  );

  -- The folders of the projects that older versions have not made. Names such as "C#" and "C++" would
  -- give the same one.
  CREATE TABLE IF NOT EXISTS project_folders (
    project TEXT PRIMARY KEY,
    folder TEXT NOT NULL
  );

  -- Audio-only meetings whose recording has not reached their folder yet.
  CREATE TABLE IF NOT EXISTS outstanding_audio (
    meeting_id TEXT PRIMARY KEY REFERENCES meetings(id) ON DELETE CASCADE
  );`
