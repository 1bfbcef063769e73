import fs from 'node:fs'
import path from 'node:path'
import { z } from 'zod'
import type { Secrets } from '../../shell/shell.ts'
import { writeFileAtomicSync } from '../../util/atomicFile.ts'
import { canEncrypt } from '../../util/canEncrypt.ts'
import type { CalendarSource } from '../adapters/contract.ts'
import { safeErrorSummary } from '../safeErrorSummary.ts'

export type CalendarSecret = CalendarSource & { connectionId: string }

// Loose, so that a rewrite keeps fields that a later version added.
const secretSchema = z.discriminatedUnion('transport', [
  z.looseObject({ transport: z.literal('ics'), connectionId: z.string(), url: z.string() }),
  z.looseObject({
    transport: z.literal('caldav'),
    connectionId: z.string(),
    serverUrl: z.string(),
    username: z.string(),
    password: z.string(),
  }),
])

interface ConnectionStoreDeps {
  secrets: Secrets
  userDataDir: string
}

export type ConnectionStore = ReturnType<typeof createConnectionStore>

/**
 * The links and passwords of all connections in one file, encrypted or not at all. A file that
 * cannot be read stays as it is, since the system's key may come back. It is only put aside when
 * something has to be written.
 */
export function createConnectionStore({ secrets, userDataDir }: ConnectionStoreDeps) {
  const file = path.join(userDataDir, 'calendarSecrets.bin')

  /** Undefined when there is a file that cannot be read. */
  function read(): CalendarSecret[] | undefined {
    if (!fs.existsSync(file)) return []
    if (!canEncrypt(secrets)) return undefined
    try {
      const stored: unknown = JSON.parse(secrets.decrypt(fs.readFileSync(file)))
      if (!Array.isArray(stored)) return undefined
      return stored.flatMap((entry) => secretSchema.safeParse(entry).data ?? [])
    } catch (error) {
      console.error('Kelo: calendar connection secrets read failed', safeErrorSummary(error))
      return undefined
    }
  }

  function write(entries: CalendarSecret[]): boolean {
    if (!canEncrypt(secrets)) return false
    writeFileAtomicSync(file, secrets.encrypt(JSON.stringify(entries)))
    return true
  }

  return {
    /** Empty also when the file cannot be read. */
    list: () => read() ?? [],
    canRead: () => read() !== undefined,
    get: (connectionId: string) => read()?.find((entry) => entry.connectionId === connectionId),

    /** False when nothing was written. Throws when the write fails. */
    upsert(secret: CalendarSecret): boolean {
      if (!canEncrypt(secrets)) return false
      const entries = read()
      if (!entries) fs.copyFileSync(file, `${file}.unreadable-${Date.now()}`)
      const others = entries?.filter((entry) => entry.connectionId !== secret.connectionId)
      return write([...(others ?? []), secret])
    },

    /** False when the entry may still be used. Throws when the write fails. */
    remove(connectionId: string): boolean {
      const entries = read()
      // Nothing in there can be used, and the other entries may be readable again one day.
      if (!entries) return canEncrypt(secrets)
      const others = entries.filter((entry) => entry.connectionId !== connectionId)
      return others.length === entries.length || write(others)
    },

    /** For maintenance. Never throws. */
    clear(): void {
      try {
        fs.rmSync(file, { force: true })
      } catch (error) {
        const summary = safeErrorSummary(error)
        console.error('Kelo: failed to clear stored calendar connection secrets', summary)
      }
    },
  }
}
