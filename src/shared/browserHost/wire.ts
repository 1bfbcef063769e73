// Plain data as bytes, keeping what JSON alone would lose and Electron's channels keep: byte
// buffers, `undefined` and numbers that are not finite.
//
// A frame is the length of the JSON text, that text, then every buffer in the order of its mention.
// In the text an array always starts with a tag, so no value can be mistaken for one.

import { mapValues } from '../mapValues.ts'

type Tagged =
  | ['list', Packed[]]
  | ['undefined']
  | ['number', string]
  | ['date', Packed]
  | ['buffer' | 'bytes', number]
type Packed = null | boolean | number | string | Tagged | { [key: string]: Packed }

const LENGTH_BYTES = 4

export function encodeFrame(message: unknown): Uint8Array<ArrayBuffer> {
  const buffers: Uint8Array[] = []

  function pack(value: unknown): Packed {
    if (value === undefined) return ['undefined']
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value
    if (typeof value === 'number') return Number.isFinite(value) ? value : ['number', String(value)]
    if (typeof value !== 'object') throw new Error('An object could not be cloned.')
    if (Array.isArray(value)) return ['list', Array.from(value, pack)]
    if (value instanceof Date) return ['date', pack(value.getTime())]
    if (value instanceof ArrayBuffer || value instanceof Uint8Array) {
      buffers.push(value instanceof Uint8Array ? value : new Uint8Array(value))
      return [value instanceof Uint8Array ? 'bytes' : 'buffer', value.byteLength]
    }
    return mapValues({ ...value }, pack)
  }

  const text = new TextEncoder().encode(JSON.stringify(pack(message)))
  const parts = [text, ...buffers]
  const frame = new Uint8Array(parts.reduce((sum, part) => sum + part.length, LENGTH_BYTES))
  new DataView(frame.buffer).setUint32(0, text.length)
  let offset = LENGTH_BYTES
  for (const part of parts) {
    frame.set(part, offset)
    offset += part.length
  }
  return frame
}

export function decodeFrame(frame: Uint8Array): unknown {
  let offset = LENGTH_BYTES
  /** A view, since copying an hour's tracks would stall the main process. */
  function take(length: number): Uint8Array {
    const part = frame.subarray(offset, offset + length)
    offset += length
    return new Uint8Array(part.buffer, part.byteOffset, part.length)
  }

  function unpack(value: Packed): unknown {
    if (value === null || typeof value !== 'object') return value
    if (!Array.isArray(value)) return mapValues(value, unpack)
    switch (value[0]) {
      case 'list':
        return value[1].map(unpack)
      case 'undefined':
        return undefined
      case 'number':
        return Number(value[1])
      case 'date':
        return new Date(Number(unpack(value[1])))
      case 'bytes':
        return take(value[1])
      case 'buffer':
        return new Uint8Array(take(value[1])).buffer
    }
  }

  const textLength = new DataView(frame.buffer, frame.byteOffset, LENGTH_BYTES).getUint32(0)
  return unpack(JSON.parse(new TextDecoder().decode(take(textLength))))
}
