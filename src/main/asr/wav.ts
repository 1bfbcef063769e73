import fs from 'node:fs'

export interface Wav {
  /** One channel, nominally between -1 and 1. */
  samples: Float32Array
  sampleRate: number
}

interface Chunk {
  id: string
  start: number
  size: number
}

const FILE_HEADER_BYTES = 12
const CHUNK_HEADER_BYTES = 8
const HEAD_BYTES = 65_536
const INTEGER_PCM = 1
const IEEE_FLOAT = 3

const tagAt = (bytes: Buffer, offset: number) => bytes.toString('latin1', offset, offset + 4)

/** The chunks whose headers lie in `bytes`, up to and including the data chunk. */
function* chunks(bytes: Buffer): Generator<Chunk> {
  for (let offset = FILE_HEADER_BYTES; offset + CHUNK_HEADER_BYTES <= bytes.length; ) {
    const id = tagAt(bytes, offset)
    const size = bytes.readUInt32LE(offset + 4)
    const start = offset + CHUNK_HEADER_BYTES
    yield { id, start, size }
    if (id === 'data') return
    offset = start + size + (size % 2)
  }
}

/** A writer that streams never goes back to fill in the size; its data runs to the end. */
function dataLength({ start, size }: Chunk, fileSize: number): number {
  return size === 0 || size === 0xffff_ffff ? fileSize - start : size
}

function parseFormat(bytes: Buffer, { start, size }: Chunk) {
  if (size < 16 || start + 16 > bytes.length) throw new Error('WAV fmt chunk too small')
  return {
    audioFormat: bytes.readUInt16LE(start),
    channels: bytes.readUInt16LE(start + 2),
    sampleRate: bytes.readUInt32LE(start + 4),
    bits: bytes.readUInt16LE(start + 14),
  }
}

type Format = ReturnType<typeof parseFormat>

function sampleReader(data: Buffer, { audioFormat, bits }: Format): (index: number) => number {
  const view = new DataView(data.buffer, data.byteOffset, data.length)
  if (audioFormat === IEEE_FLOAT && bits === 32) return (index) => view.getFloat32(index * 4, true)
  if (audioFormat === INTEGER_PCM && bits === 16) {
    return (index) => view.getInt16(index * 2, true) / 32_768
  }
  throw new Error(`Unsupported WAV format: audioFormat=${audioFormat} bits=${bits}`)
}

function decodeToMono(data: Buffer, format: Format): Float32Array {
  const sampleAt = sampleReader(data, format)
  const channels = Math.max(1, format.channels)
  const samples = new Float32Array(Math.floor(data.length / (format.bits / 8) / channels))
  for (let frame = 0; frame < samples.length; frame += 1) {
    let sum = 0
    for (let channel = 0; channel < channels; channel += 1) {
      sum += sampleAt(frame * channels + channel)
    }
    samples[frame] = sum / channels
  }
  return samples
}

/** Reads a whole file of 16-bit integer or 32-bit float samples. Nothing is resampled. */
export function readWav(filePath: string): Wav {
  const bytes = fs.readFileSync(filePath)
  if (tagAt(bytes, 0) !== 'RIFF' || tagAt(bytes, 8) !== 'WAVE') {
    throw new Error(`Not a WAV file: ${filePath}`)
  }

  let format: Format | undefined
  for (const chunk of chunks(bytes)) {
    if (chunk.id === 'fmt ') format = parseFormat(bytes, chunk)
    if (chunk.id === 'data' && format) {
      const data = bytes.subarray(chunk.start, chunk.start + dataLength(chunk, bytes.length))
      return { samples: decodeToMono(data, format), sampleRate: format.sampleRate }
    }
  }
  throw new Error('WAV missing fmt/data chunk')
}

function readHead(filePath: string): { head: Buffer; fileSize: number } {
  const file = fs.openSync(filePath, 'r')
  try {
    const buffer = Buffer.alloc(HEAD_BYTES)
    const head = buffer.subarray(0, fs.readSync(file, buffer))
    return { head, fileSize: fs.fstatSync(file).size }
  } finally {
    fs.closeSync(file)
  }
}

/** The length of a recording from its header alone, or null when that cannot be told. */
export function wavDurationSec(filePath: string): number | null {
  try {
    const { head, fileSize } = readHead(filePath)
    if (tagAt(head, 0) !== 'RIFF') return null

    let byteRate = 0
    let length = 0
    for (const chunk of chunks(head)) {
      if (chunk.id === 'fmt ') byteRate = head.readUInt32LE(chunk.start + 8)
      if (chunk.id === 'data') length = dataLength(chunk, fileSize)
    }
    return byteRate > 0 && length > 0 ? length / byteRate : null
  } catch {
    // A missing or cut-off file has no duration; every caller has another figure to fall back on.
    return null
  }
}
