import fs from 'node:fs'

/** A recording whose samples are read as they are needed, so that its length costs no memory. */
export interface Wav {
  sampleRate: number
  /** In samples. */
  length: number
  /** One channel, nominally between -1 and 1. Beyond the recording's end there is nothing. */
  read(start: number, end: number): Float32Array
}

interface Chunk {
  id: string
  start: number
  size: number
}

const FILE_HEADER_BYTES = 12
const CHUNK_HEADER_BYTES = 8
const FORMAT_BYTES = 16
const INTEGER_PCM = 1
const IEEE_FLOAT = 3

const tagAt = (bytes: Buffer, offset: number) => bytes.toString('latin1', offset, offset + 4)

/** Gives fewer bytes at the end of the file. */
function readBytes(file: number, start: number, length: number): Buffer {
  const bytes = Buffer.alloc(length)
  return bytes.subarray(0, fs.readSync(file, bytes, 0, length, start))
}

/** All chunks up to and including the data chunk. */
function* chunks(file: number): Generator<Chunk> {
  for (let offset = FILE_HEADER_BYTES; ; ) {
    const header = readBytes(file, offset, CHUNK_HEADER_BYTES)
    if (header.length < CHUNK_HEADER_BYTES) return
    const id = tagAt(header, 0)
    const size = header.readUInt32LE(4)
    const start = offset + CHUNK_HEADER_BYTES
    yield { id, start, size }
    if (id === 'data') return
    offset = start + size + (size % 2)
  }
}

const fileSize = (file: number) => fs.fstatSync(file).size

/** A writer that streams never goes back to fill in the size; its data runs to the end. */
function dataSize(file: number, { start, size }: Chunk): number {
  return size === 0 || size === 0xffff_ffff ? fileSize(file) - start : size
}

function parseFormat(file: number, { start, size }: Chunk) {
  const bytes = readBytes(file, start, FORMAT_BYTES)
  if (Math.min(size, bytes.length) < FORMAT_BYTES) throw new Error('WAV fmt chunk too small')
  return {
    audioFormat: bytes.readUInt16LE(0),
    channels: Math.max(1, bytes.readUInt16LE(2)),
    sampleRate: bytes.readUInt32LE(4),
    byteRate: bytes.readUInt32LE(8),
    bits: bytes.readUInt16LE(14),
  }
}

type Format = ReturnType<typeof parseFormat>

function sampleReader({ audioFormat, bits }: Format): (data: DataView, index: number) => number {
  if (audioFormat === IEEE_FLOAT && bits === 32) {
    return (data, index) => data.getFloat32(index * 4, true)
  }
  if (audioFormat === INTEGER_PCM && bits === 16) {
    return (data, index) => data.getInt16(index * 2, true) / 32_768
  }
  throw new Error(`Unsupported WAV format: audioFormat=${audioFormat} bits=${bits}`)
}

function findSamples(file: number, filePath: string): { format: Format; data: Chunk } {
  const header = readBytes(file, 0, FILE_HEADER_BYTES)
  if (tagAt(header, 0) !== 'RIFF' || tagAt(header, 8) !== 'WAVE') {
    throw new Error(`Not a WAV file: ${filePath}`)
  }

  let format: Format | undefined
  for (const chunk of chunks(file)) {
    if (chunk.id === 'fmt ') format = parseFormat(file, chunk)
    if (chunk.id === 'data' && format) {
      return { format, data: { ...chunk, size: dataSize(file, chunk) } }
    }
  }
  throw new Error('WAV missing fmt/data chunk')
}

/** Opens a file of 16-bit integer or 32-bit float samples. Nothing is resampled. */
export function openWav(filePath: string): Wav & { close(): void } {
  const file = fs.openSync(filePath, 'r')
  const close = () => fs.closeSync(file)
  try {
    const { format, data } = findSamples(file, filePath)
    const sampleAt = sampleReader(format)
    const { channels, sampleRate } = format
    const frameBytes = (format.bits / 8) * channels
    const length = Math.floor(Math.min(data.size, fileSize(file) - data.start) / frameBytes)

    return {
      sampleRate,
      length,
      close,
      read(start, end) {
        const samples = new Float32Array(Math.max(0, Math.min(end, length) - start))
        const bytes = readBytes(file, data.start + start * frameBytes, samples.length * frameBytes)
        const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
        for (let frame = 0; frame < samples.length; frame += 1) {
          let sum = 0
          for (let channel = 0; channel < channels; channel += 1) {
            sum += sampleAt(view, frame * channels + channel)
          }
          samples[frame] = sum / channels
        }
        return samples
      },
    }
  } catch (error) {
    close()
    throw error
  }
}

/** The length of a recording from its header alone, or null when that cannot be told. */
export function wavDurationSec(filePath: string): number | null {
  try {
    const file = fs.openSync(filePath, 'r')
    try {
      const { format, data } = findSamples(file, filePath)
      return data.size > 0 && format.byteRate > 0 ? data.size / format.byteRate : null
    } finally {
      fs.closeSync(file)
    }
  } catch {
    // A missing or cut-off file has no duration; every caller has another figure to fall back on.
    return null
  }
}
