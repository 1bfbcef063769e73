import { addColumn, type Connection, columnNames, transact } from './sqlite.ts'

// Events and meetings name their connection by value, with no foreign key: a meeting keeps its
// planned times after its calendar is disconnected.
const CALENDAR_SCHEMA = `
  CREATE TABLE IF NOT EXISTS calendar_connections (
    connection_id TEXT PRIMARY KEY,
    transport TEXT NOT NULL CHECK (transport IN ('ics', 'caldav')),
    name TEXT NOT NULL,
    host TEXT NOT NULL,
    address_key TEXT NOT NULL UNIQUE,
    status TEXT NOT NULL,
    last_synced_at TEXT,
    created_at TEXT NOT NULL,
    secret_rev INTEGER NOT NULL DEFAULT 0,
    sync_note TEXT
  );

  CREATE TABLE IF NOT EXISTS calendar_events (
    connection_id TEXT NOT NULL,
    event_id TEXT NOT NULL,
    title TEXT NOT NULL,
    start_utc TEXT NOT NULL,
    end_utc TEXT NOT NULL,
    is_all_day INTEGER NOT NULL DEFAULT 0,
    status TEXT NOT NULL,
    show_as TEXT NOT NULL,
    conference_url TEXT,
    location TEXT,
    description TEXT,
    attendees_json TEXT NOT NULL DEFAULT '[]',
    PRIMARY KEY (connection_id, event_id)
  );
  CREATE INDEX IF NOT EXISTS idx_calendar_events_window ON calendar_events(start_utc, end_utc);`

const LINK_COLUMNS = {
  calendar_event_id: 'TEXT',
  calendar_connection_id: 'TEXT',
  planned_start_utc: 'TEXT',
  planned_end_utc: 'TEXT',
  calendar_link_manual: 'INTEGER NOT NULL DEFAULT 0',
  calendar_event_title: 'TEXT',
}

/** Creates the calendar's tables and the link columns of `meetings` where they are missing. */
export function migrateEventCache(db: Connection): void {
  if (columnNames(db, 'calendar_connections').includes('provider')) purgeEarlierFormat(db)
  db.exec(CALENDAR_SCHEMA)
  for (const [column, type] of Object.entries(LINK_COLUMNS)) addColumn(db, 'meetings', column, type)
}

/** Connections of the earlier format cannot be synced, and every cached event came from one. */
function purgeEarlierFormat(db: Connection): void {
  transact(db, () => {
    db.exec(`DROP TABLE calendar_connections; ${CALENDAR_SCHEMA} DELETE FROM calendar_events;`)
  })
}
