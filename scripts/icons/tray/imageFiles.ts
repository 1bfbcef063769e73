import { crc32, deflateSync } from 'node:zlib'

const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
/** Eight bits a channel, RGBA, and the default compression, filtering and interlace. */
const PNG_FORMAT = Buffer.from([8, 6, 0, 0, 0])
const NO_FILTER = Buffer.from([0])

const ICO_HEADER_BYTES = 6
const ICO_ENTRY_BYTES = 16

function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}

function pngChunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'ascii'), data])
  return Buffer.concat([uint32(data.length), body, uint32(crc32(body))])
}

/** A square image, given as its rows of RGBA. */
export function encodePng(rows: Buffer[]): Buffer {
  const size = uint32(rows.length)
  return Buffer.concat([
    PNG_SIGNATURE,
    pngChunk('IHDR', Buffer.concat([size, size, PNG_FORMAT])),
    pngChunk('IDAT', deflateSync(Buffer.concat(rows.flatMap((row) => [NO_FILTER, row])))),
    pngChunk('IEND', Buffer.alloc(0)),
  ])
}

/** An icon file whose entries are PNG files, which Windows has read since Vista. */
export function buildIco(images: { size: number; png: Buffer }[]): Buffer {
  const header = Buffer.alloc(ICO_HEADER_BYTES)
  header.writeUInt16LE(1, 2)
  header.writeUInt16LE(images.length, 4)

  let offset = ICO_HEADER_BYTES + ICO_ENTRY_BYTES * images.length
  const directory = images.map(({ size, png }) => {
    const entry = Buffer.alloc(ICO_ENTRY_BYTES)
    // Width and height have one byte each, in which 0 stands for 256.
    entry.fill(size < 256 ? size : 0, 0, 2)
    entry.writeUInt16LE(1, 4)
    entry.writeUInt16LE(32, 6)
    entry.writeUInt32LE(png.length, 8)
    entry.writeUInt32LE(offset, 12)
    offset += png.length
    return entry
  })

  return Buffer.concat([header, ...directory, ...images.map(({ png }) => png)])
}
