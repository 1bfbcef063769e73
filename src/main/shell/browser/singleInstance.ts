import { createHash } from 'node:crypto'
import { once } from 'node:events'
import fs from 'node:fs'
import net from 'node:net'
import os from 'node:os'
import path from 'node:path'
import { json } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'
import Database from 'better-sqlite3'
import { z } from 'zod'
import { errorCode } from '../../../shared/errors.ts'
import type { Launch } from '../shell.ts'

const MAX_SOCKET_PATH_BYTES = 100
const HOLDER_POLL_MS = 20
/** It has yet to listen, or is about to end. */
const HOLDER_AWAY = ['ENOENT', 'ECONNREFUSED', 'ECONNRESET', 'EPIPE']

const launchSchema = z.object({ argv: z.array(z.string()), workingDirectory: z.string() })

function socketPathOf(folder: string): string {
  const name = `kelo-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const inside = path.join(folder, 'lock')
  return Buffer.byteLength(inside) <= MAX_SOCKET_PATH_BYTES ? inside : path.join(os.tmpdir(), name)
}

async function handOver(socketPath: string, launch: Launch): Promise<boolean> {
  try {
    await once(net.connect(socketPath).end(JSON.stringify(launch)).resume(), 'close')
    return true
  } catch (error) {
    if (HOLDER_AWAY.includes(errorCode(error) ?? '')) return false
    throw error
  }
}

/** SQLite takes a file's lock in one act, and the system frees it with its process. */
function lock(file: string): Database.Database | null {
  const db = new Database(file, { timeout: 0 })
  try {
    return db.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    db.close()
    if (errorCode(error) === 'SQLITE_BUSY') return null
    throw error
  }
}

/**
 * Gives the function that releases the folder, or null when another process holds it and has been
 * handed `launch`.
 */
export async function claimFolder(
  folder: string,
  launch: Launch,
  onSecondLaunch: (launch: Launch) => void,
): Promise<(() => void) | null> {
  const socketPath = socketPathOf(folder)
  const held = lock(path.join(folder, 'lock.db'))
  if (!held) {
    if (await handOver(socketPath, launch)) return null
    await delay(HOLDER_POLL_MS)
    return claimFolder(folder, launch, onSecondLaunch)
  }

  const server = net.createServer((socket) => {
    json(socket)
      .then((sent) => onSecondLaunch(launchSchema.parse(sent)))
      .catch((error) => console.error('Kelo: a second launch could not be read', error))
  })
  // One that was killed has left its socket.
  fs.rmSync(socketPath, { force: true })
  await once(server.listen(socketPath), 'listening')
  server.once('close', () => held.close())
  return () => server.close()
}
