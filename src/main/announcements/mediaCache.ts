/*
 * Keeps pictures in one folder, one file for each namespace, asset id and checksum. Size and
 * checksum are tested on the way in and again on the way out, so a damaged file counts as missing.
 * Saves pass through a queue, because each one measures the folder, deletes old files and then
 * writes.
 */
import { createHash } from 'node:crypto'
import fs from 'node:fs/promises'
import path from 'node:path'
import { ANNOUNCEMENT_ASSET_MAX_BYTES, type AnnouncementAssetDescriptor } from '@kelo/validation'
import { errorCode } from '../../shared/errors.ts'
import { createSerialQueue } from '../../shared/serialQueue.ts'
import { PRIVATE_FILE_MODE, PRIVATE_FOLDER_MODE, writeFileAtomic } from '../util/atomicFile.ts'

type Asset = Pick<AnnouncementAssetDescriptor, 'id' | 'checksum' | 'mime' | 'bytes'>

const CACHE_LIMIT = 50 * 1024 * 1024
const MAX_FILES = 200

const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest('hex')

/**
 * Cheap enough to run before a file is read: a file of the wrong size is never loaded.
 */
const hasSizeOf = (asset: Asset, size: number) =>
  size === asset.bytes && size <= ANNOUNCEMENT_ASSET_MAX_BYTES

const isImageOf = (asset: Asset, image: Buffer) =>
  hasSizeOf(asset, image.length) && sha256(image) === asset.checksum

/** The campaigns' pictures on disk. They go in and come out as data URLs. */
export class AnnouncementMediaCache {
  readonly #folder: string
  readonly #saves = createSerialQueue()

  constructor(folder: string) {
    this.#folder = folder
  }

  /** Null unless the file is exactly the picture that the feed describes. */
  async read(namespace: string, asset: Asset): Promise<string | null> {
    const file = this.#fileOf(namespace, asset)
    try {
      if (!hasSizeOf(asset, (await fs.stat(file)).size)) return null
      const image = await fs.readFile(file)
      if (!isImageOf(asset, image)) return null
      // The type comes from the feed's description, since the file holds nothing but the picture's
      // bytes.
      return `data:${asset.mime};base64,${image.toString('base64')}`
    } catch (error) {
      // A missing file is an ordinary miss; other failures reach the caller.
      if (errorCode(error) === 'ENOENT') return null
      throw error
    }
  }

  /** The files that were written longest ago make room for this one. */
  async write(namespace: string, asset: Asset, dataUrl: string): Promise<void> {
    // Without a comma `indexOf` gives -1, and the whole text is decoded as base64.
    const image = Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64')
    if (!isImageOf(asset, image)) throw new Error('Kelo: image cache integrity failed')
    try {
      await this.#saves.run(this.#folder, () => this.#save(this.#fileOf(namespace, asset), image))
    } catch (error) {
      console.error('Kelo: image cache write failed', error)
      throw error
    }
  }

  /**
   * Hashing gives a plain hex name, whatever characters the ids contain. A changed checksum leads
   * to a new file.
   */
  #fileOf(namespace: string, { id, checksum }: Asset): string {
    return path.join(this.#folder, sha256(`${namespace}:${id}:${checksum}`))
  }

  async #save(file: string, image: Buffer): Promise<void> {
    // The folder has to exist before `makeRoom` lists it, and the room has to be made before the
    // write.
    await fs.mkdir(this.#folder, { recursive: true, mode: PRIVATE_FOLDER_MODE })
    await makeRoom(this.#folder, image.length)
    await writeFileAtomic(file, image, { mode: PRIVATE_FILE_MODE })
  }
}

async function makeRoom(folder: string, neededBytes: number): Promise<void> {
  const files = (await fs.readdir(folder)).map((name) => path.join(folder, name))
  const entries = await Promise.all(
    files.map(async (file) => ({ file, stat: await fs.stat(file) })),
  )
  // Both sums start with the new picture included, so the limits hold after the write: 200 files
  // present count as 201, and one goes.
  let total = entries.reduce((sum, { stat }) => sum + stat.size, neededBytes)
  let count = entries.length + 1

  // Oldest write first, stopping as soon as both limits are met.
  for (const { file, stat } of entries.toSorted((a, b) => a.stat.mtimeMs - b.stat.mtimeMs)) {
    if (total <= CACHE_LIMIT && count <= MAX_FILES) return
    await fs.rm(file, { force: true })
    total -= stat.size
    count -= 1
  }
}
