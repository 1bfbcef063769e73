import type { FileHandle } from 'node:fs/promises'

const RIFF_HEADER_BYTES = 8
/** Some writers count their own header, or a last odd byte. */
const RIFF_SLACK_BYTES = 1024
const OGG_HEADER_BYTES = 27
const OGG_PAGE_MAX_BYTES = 65_307
const EMPTY_TAIL_MAX_BYTES = 2 ** 20
/** A large box has its size behind its type. */
const MP4_HEADER_BYTES = 16
const MP3_TAIL_BYTES = 16_384
/** In kilobits a second. The second row is that of the lower sampling rates. */
const MP3_BITRATES = [
  [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
] as const
const MP3_SAMPLE_RATES = [44_100, 48_000, 32_000]

async function readAt(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position)
  return buffer.subarray(0, bytesRead)
}

/** A copy that had its full size from the start ends in zeros. */
async function hasEmptyTail(file: FileHandle, fileSize: number): Promise<boolean> {
  const length = Math.min(EMPTY_TAIL_MAX_BYTES, Math.ceil(fileSize / 8))
  const tail = await readAt(file, fileSize - length, length)
  return tail.every((byte) => byte === 0)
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

/** The length of the MP3 frame that begins at `offset`, or 0 where none does. */
function mp3FrameBytes(bytes: Buffer, offset: number): number {
  if (offset + 4 > bytes.length) return 0
  const header = bytes.readUInt32BE(offset)
  const bits = (from: number, count: number) => (header >>> from) & (2 ** count - 1)
  const version = bits(19, 2)
  const isFrame = bits(21, 11) === 0x7ff && version !== 1 && bits(17, 2) === 1
  const halvings = [2, 0, 1, 0][version] ?? 0
  const sampleRate = (MP3_SAMPLE_RATES[bits(10, 2)] ?? 0) >> halvings
  const bitrate = MP3_BITRATES[version === 3 ? 0 : 1][bits(12, 4)] ?? 0
  if (!isFrame || !sampleRate || !bitrate) return 0
  return Math.floor(((version === 3 ? 144_000 : 72_000) * bitrate) / sampleRate) + bits(9, 1)
}

async function isMp3CutOff(file: FileHandle, fileSize: number): Promise<boolean> {
  const tail = await readAt(file, Math.max(0, fileSize - MP3_TAIL_BYTES), MP3_TAIL_BYTES)
  for (let start = 0; start < tail.length; start += 1) {
    let frames = 0
    let end = start
    for (let length = mp3FrameBytes(tail, end); length > 0; length = mp3FrameBytes(tail, end)) {
      frames += 1
      end += length
    }
    // So many in a row are no coincidence. Tags may follow the last one.
    if (frames > 3) return end > tail.length
  }
  return false
}

/**
 * Whether the row of boxes in a fragmented MP4 breaks off. FFmpeg ends there, however much follows.
 * Others have their sound in one box, and may end in anything.
 */
async function isMp4CutOff(file: FileHandle, fileSize: number): Promise<boolean> {
  let isFragmented = false
  let end = 0
  while (end < fileSize) {
    const header = await readAt(file, end, MP4_HEADER_BYTES)
    const type = header.toString('latin1', 4, 8)
    isFragmented ||= type === 'moof'
    if (header.length < 8 || !/^\w{4}$/.test(type)) return isFragmented
    const shortSize = header.readUInt32BE(0)
    if (shortSize === 0) return false
    const isLarge = shortSize === 1 && header.length === MP4_HEADER_BYTES
    const size = isLarge ? Number(header.readBigUInt64BE(8)) : shortSize
    // No box is smaller than its header.
    if (size < 8) return isFragmented
    end += size
  }
  return isFragmented && end > fileSize
}

/** Whether a file ends before it should, in the formats that FFmpeg then reads without a word. */
export async function isCutOff(file: FileHandle): Promise<boolean> {
  const { size } = await file.stat()
  const head = await readAt(file, 0, 12)
  const format = head.toString('latin1', 0, 4)
  // In a WAV, an AIFF or a CAF, zeros are silence.
  if (!/WAVE|AIF|caff/.test(String(head)) && (await hasEmptyTail(file, size))) return true
  if (format === 'RIFF') return isRiffCutOff(file, size)
  if (format === 'OggS') return isOggCutOff(file, size)
  if (head.includes('ftyp')) return isMp4CutOff(file, size)
  return (format.startsWith('ID3') || mp3FrameBytes(head, 0) > 0) && isMp3CutOff(file, size)
}
