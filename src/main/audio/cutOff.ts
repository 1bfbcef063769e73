import type { FileHandle } from 'node:fs/promises'

const RIFF_HEADER_BYTES = 8
/** Some writers count their own header, or a last odd byte. */
const RIFF_SLACK_BYTES = 1024
const OGG_HEADER_BYTES = 27
const OGG_PAGE_MAX_BYTES = 65_307

async function readAt(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position)
  return buffer.subarray(0, bytesRead)
}

/** Whoever streams a file cannot go back for its size, and writes zero or a very large one. */
const isSizeKnown = (size: number) => size > 0 && size < 0x7fff_f000

async function isRiffCutOff(file: FileHandle, fileSize: number): Promise<boolean> {
  let end = 0
  // A long AVI is a row of them.
  while (end < fileSize) {
    const header = await readAt(file, end, RIFF_HEADER_BYTES)
    if (header.length < RIFF_HEADER_BYTES || header.toString('latin1', 0, 4) !== 'RIFF')
      return false
    const size = header.readUInt32LE(4)
    if (!isSizeKnown(size)) return false
    end += RIFF_HEADER_BYTES + size + (size % 2)
  }
  return end > fileSize + RIFF_SLACK_BYTES
}

async function isOggCutOff(file: FileHandle, fileSize: number): Promise<boolean> {
  const tail = await readAt(file, Math.max(0, fileSize - OGG_PAGE_MAX_BYTES), OGG_PAGE_MAX_BYTES)
  const page = tail.subarray(Math.max(0, tail.lastIndexOf('OggS')))
  const lengths = page.subarray(OGG_HEADER_BYTES, OGG_HEADER_BYTES + (page[26] ?? 0))
  const pageEnd = lengths.reduce((end, length) => end + length, OGG_HEADER_BYTES + lengths.length)
  return pageEnd > page.length
}

/** Whether a RIFF or Ogg file ends before it should. FFmpeg reads such a file without a word. */
export async function isCutOff(file: FileHandle): Promise<boolean> {
  const { size } = await file.stat()
  const format = (await readAt(file, 0, 4)).toString('latin1')
  if (format === 'RIFF') return isRiffCutOff(file, size)
  return format === 'OggS' && isOggCutOff(file, size)
}
