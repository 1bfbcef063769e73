import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { HOST_PATHS } from '../../../shared/browserHost/protocol.ts'
import { isInsideRoot } from '../../util/isInsideRoot.ts'

/** Files on their way from or to the page, each at `<id>/<its own name>` in one folder. */
export function createTransfers(folder: () => string) {
  function fileAt(address: string): string {
    const file = path.join(folder(), decodeURIComponent(address))
    if (!isInsideRoot(folder(), file)) throw new Error('Kelo: a transfer named a foreign path')
    return file
  }

  async function makeRoomFor(file: string): Promise<string> {
    await fs.promises.mkdir(path.dirname(file), { recursive: true })
    return file
  }

  return {
    folder,

    async receive(address: string, body: Readable): Promise<Response> {
      const file = await makeRoomFor(fileAt(address))
      try {
        await pipeline(body, fs.createWriteStream(file))
      } catch (error) {
        // Half a file would be imported as if it were the whole.
        await fs.promises.rm(file, { force: true })
        throw error
      }
      return new Response(null, { status: 204 })
    },

    /** Has `write` make the file, and gives the address at which the page can download it. */
    async offer(name: string, write: (filePath: string) => Promise<void>): Promise<string> {
      const address = `${randomUUID()}/${encodeURIComponent(path.basename(name))}`
      await write(await makeRoomFor(fileAt(address)))
      return HOST_PATHS.download + address
    },

    async serve(address: string): Promise<Response> {
      return new Response(await fs.openAsBlob(fileAt(address)), {
        headers: {
          'content-type': 'application/octet-stream',
          'content-disposition': 'attachment',
        },
      })
    },

    clear: () => fs.rmSync(folder(), { recursive: true, force: true }),
  }
}

export type Transfers = ReturnType<typeof createTransfers>
