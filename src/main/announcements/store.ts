import { MINUTE_MS } from '../../shared/time.ts'
import { type Connection, transact } from '../store/database/sqlite.ts'

/** An account's namespace is "account:" and its id. Feeds and dismissals never mix between them. */
export const GUEST_NAMESPACE = 'guest'

/** So long in the background, in one stretch, earns the next card its turn. */
const LONG_BACKGROUND_MS = 30 * MINUTE_MS

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS announcement_feed (
    namespace TEXT PRIMARY KEY,
    payload TEXT NOT NULL,
    fetchedAt INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS announcement_dismissal (
    namespace TEXT NOT NULL,
    campaignId TEXT NOT NULL,
    pending INTEGER NOT NULL, -- 1 until the service has been told
    PRIMARY KEY (namespace, campaignId)
  );
  -- The one turn of a card, which all namespaces share.
  CREATE TABLE IF NOT EXISTS announcement_display (
    singleton INTEGER PRIMARY KEY CHECK (singleton = 1),
    consumed INTEGER NOT NULL DEFAULT 0,
    backgroundAt INTEGER
  );
  INSERT OR IGNORE INTO announcement_display (singleton) VALUES (1);`

interface CachedFeed {
  payload: string
  fetchedAt: number
}

/** What outlives a restart. Every time in it is the service's, in milliseconds since the epoch. */
export class AnnouncementStore {
  readonly #db: Connection

  constructor(db: Connection) {
    this.#db = db
    db.exec(SCHEMA)
  }

  cache(namespace: string, payload: string, fetchedAt: number): void {
    this.#db
      .prepare('INSERT OR REPLACE INTO announcement_feed VALUES (?, ?, ?)')
      .run(namespace, payload, fetchedAt)
  }

  readCache(namespace: string): CachedFeed | undefined {
    return this.#db
      .prepare<[string], CachedFeed>(
        'SELECT payload, fetchedAt FROM announcement_feed WHERE namespace = ?',
      )
      .get(namespace)
  }

  /** A guest's dismissal stays on the device, so it is never pending. */
  dismiss(namespace: string, campaignId: string): void {
    this.#db
      .prepare(
        `INSERT INTO announcement_dismissal VALUES (?, ?, ?)
         ON CONFLICT DO UPDATE SET pending = max(pending, excluded.pending)`,
      )
      .run(namespace, campaignId, namespace === GUEST_NAMESPACE ? 0 : 1)
  }

  isDismissed(namespace: string, campaignId: string): boolean {
    const row = this.#db
      .prepare('SELECT 1 FROM announcement_dismissal WHERE namespace = ? AND campaignId = ?')
      .get(namespace, campaignId)
    return row !== undefined
  }

  pending(namespace: string): string[] {
    return this.#db
      .prepare<[string], string>(
        'SELECT campaignId FROM announcement_dismissal WHERE namespace = ? AND pending = 1',
      )
      .pluck()
      .all(namespace)
  }

  acknowledge(namespace: string, campaignId: string): void {
    this.#db
      .prepare(
        'UPDATE announcement_dismissal SET pending = 0 WHERE namespace = ? AND campaignId = ?',
      )
      .run(namespace, campaignId)
  }

  /** Adds the dismissals that the service knows of. One that is pending here stays so. */
  mergeDismissals(namespace: string, campaignIds: readonly string[]): void {
    const insert = this.#db.prepare('INSERT OR IGNORE INTO announcement_dismissal VALUES (?, ?, 0)')
    transact(this.#db, () => {
      for (const campaignId of campaignIds) insert.run(namespace, campaignId)
    })
  }

  /** Takes the turn, and tells whether it was free. */
  reserveDisplay(): boolean {
    const take = this.#db.prepare('UPDATE announcement_display SET consumed = 1 WHERE consumed = 0')
    return take.run().changes === 1
  }

  confirmNotShown(): void {
    this.#db.exec('UPDATE announcement_display SET consumed = 0')
  }

  background(now: number): void {
    this.#db
      .prepare('UPDATE announcement_display SET backgroundAt = ? WHERE backgroundAt IS NULL')
      .run(now)
  }

  foreground(now: number): void {
    this.#db
      .prepare(
        `UPDATE announcement_display
         SET consumed = CASE WHEN ? - backgroundAt >= ? THEN 0 ELSE consumed END, backgroundAt = NULL`,
      )
      .run(now, LONG_BACKGROUND_MS)
  }
}
