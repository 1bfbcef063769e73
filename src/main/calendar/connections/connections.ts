import type { CalendarConnectionSummary } from '@kelo/validation'
import { type Connection, transact } from '../../store/database/sqlite.ts'
import type { CalendarSource } from '../adapters/contract.ts'
import { computeAddressKey, hostOf } from './address.ts'
import type { CalendarSecret, ConnectionStore } from './connectionStore.ts'

export type CalendarConnectionStatus = CalendarConnectionSummary['status']

const SUMMARIES = `
  SELECT connection_id AS connectionId, transport, name, host, status,
    last_synced_at AS lastSyncedAt, iif(sync_note = 'truncated', sync_note, NULL) AS syncNote,
    created_at AS createdAt
  FROM calendar_connections`

export type Connections = ReturnType<typeof createConnections>

/**
 * The connected calendars: a row in the index for what may be shown, an entry in the secrets file
 * for the rest. The order of the writes sees to it that no secret is left without its row.
 */
export function createConnections(db: Connection, store: ConnectionStore) {
  const selectAll = db.prepare<[], CalendarConnectionSummary>(`${SUMMARIES} ORDER BY created_at`)
  const selectById = db.prepare<[string], CalendarConnectionSummary>(
    `${SUMMARIES} WHERE connection_id = ?`,
  )
  const selectByAddress = db.prepare<[string], CalendarConnectionSummary>(
    `${SUMMARIES} WHERE address_key = ?`,
  )
  const selectRevision = db
    .prepare<[string], number>(
      'SELECT secret_rev FROM calendar_connections WHERE connection_id = ?',
    )
    .pluck()
  const insert = db.prepare(
    `INSERT INTO calendar_connections
       (connection_id, transport, name, host, address_key, status, created_at)
     VALUES (?, ?, ?, ?, ?, 'connected', ?)`,
  )
  const raiseRevision = db.prepare(
    `UPDATE calendar_connections
     SET status = 'connected', sync_note = NULL, secret_rev = secret_rev + 1
     WHERE connection_id = ?`,
  )
  const updateName = db.prepare('UPDATE calendar_connections SET name = ? WHERE connection_id = ?')
  const updateSynced = db.prepare(
    `UPDATE calendar_connections SET status = 'connected', sync_note = ?, last_synced_at = ?
     WHERE connection_id = ?`,
  )
  const updateFailed = db.prepare(
    'UPDATE calendar_connections SET status = ?, sync_note = NULL WHERE connection_id = ?',
  )
  // Events and their titles are other people's data. Meetings keep their link and planned times.
  const forget = [
    'DELETE FROM calendar_events WHERE connection_id = ?',
    'DELETE FROM calendar_connections WHERE connection_id = ?',
    'UPDATE meetings SET calendar_event_title = NULL WHERE calendar_connection_id = ?',
  ].map((sql) => db.prepare(sql))

  return {
    /** Oldest first. */
    list: () => selectAll.all(),
    get: (connectionId: string) => selectById.get(connectionId),
    findByAddress: (source: CalendarSource) => selectByAddress.get(computeAddressKey(source)),
    secretOf: store.get,
    /** While it is false, a missing secret may still come back. */
    canReadSecrets: store.canRead,
    /** Changes when the secret is replaced, and is undefined once the connection is gone. */
    revisionOf: (connectionId: string) => selectRevision.get(connectionId),

    /** False when the secret cannot be stored. The id and the address must be new. */
    connectCalendar(
      secret: CalendarSecret,
      { name, createdAt }: { name: string; createdAt: string },
    ): boolean {
      if (!store.upsert(secret)) return false
      const { connectionId, transport } = secret
      try {
        insert.run(
          connectionId,
          transport,
          name,
          hostOf(secret),
          computeAddressKey(secret),
          createdAt,
        )
        return true
      } catch (error) {
        store.remove(connectionId)
        throw error
      }
    },

    /** False when there is no such connection or the secret cannot be stored. */
    updateSecretForExisting(connectionId: string, source: CalendarSource): boolean {
      if (!selectById.get(connectionId) || !store.upsert({ ...source, connectionId })) return false
      raiseRevision.run(connectionId)
      return true
    },

    /** False when there is no such connection. */
    renameConnection: (connectionId: string, name: string) =>
      updateName.run(name, connectionId).changes > 0,

    /** False when the secret cannot be removed; everything else then stays as well. */
    disconnectCalendar(connectionId: string): boolean {
      if (!store.remove(connectionId)) return false
      transact(db, () => {
        for (const statement of forget) statement.run(connectionId)
      })
      return true
    },

    markSynced(connectionId: string, { at, truncated }: { at: string; truncated: boolean }): void {
      updateSynced.run(truncated ? 'truncated' : null, at, connectionId)
    },

    markFailed(connectionId: string, status: CalendarConnectionStatus): void {
      updateFailed.run(status, connectionId)
    },
  }
}
