import { createHash } from 'node:crypto'
import { once } from 'node:events'
import fs from 'node:fs'
import net from 'node:net'
import os from 'node:os'
import path from 'node:path'
import { json } from 'node:stream/consumers'
import { z } from 'zod'
import { errorCode } from '../../../shared/errors.ts'
import type { Launch } from '../shell.ts'

const MAX_SOCKET_PATH_BYTES = 100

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
    if (errorCode(error) === 'ECONNREFUSED' || errorCode(error) === 'ENOENT') return false
    throw error
  }
}

/**
 * The lock is a local socket, which dies with its process. Gives the function that releases it, or
 * null when another process holds it and has been handed `launch`.
 */
export async function claimFolder(
  folder: string,
  launch: Launch,
  onSecondLaunch: (launch: Launch) => void,
): Promise<(() => void) | null> {
  const socketPath = socketPathOf(folder)
  const server = net.createServer((socket) => {
    json(socket)
      .then((sent) => onSecondLaunch(launchSchema.parse(sent)))
      .catch((error) => console.error('Kelo: a second launch could not be read', error))
  })
  const listen = () => once(server.listen(socketPath), 'listening')

  try {
    await listen()
  } catch (error) {
    if (errorCode(error) !== 'EADDRINUSE') throw error
    if (await handOver(socketPath, launch)) return null
    // Nobody answers: the file was left by a process that was killed.
    fs.rmSync(socketPath, { force: true })
    await listen()
  }
  return () => server.close()
}
