export const NOTE_MAX_BYTES = 2 * 1024 * 1024

export class NoteTooLargeError extends Error {
  override name = 'NoteTooLargeError'
  readonly bytes: number

  constructor(bytes: number) {
    super(`Note file is ${bytes} bytes, over the ${NOTE_MAX_BYTES}-byte cap`)
    this.bytes = bytes
  }
}

export class NoteEncodingError extends Error {
  override name = 'NoteEncodingError'

  constructor() {
    super('Note file is not valid UTF-8 text')
  }
}

const CONTROL_CHARACTERS = /(?!\s)\p{Cc}/gu

/** Without a byte-order mark, UTF-16 can pass for UTF-8 in which every other byte is a control. */
const isUtf16 = (text: string) => text.replace(CONTROL_CHARACTERS, '').length < text.length * 0.9

function decodeUtf8(bytes: Uint8Array): string | undefined {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}

/** The document's text, composed and without a byte-order mark. It is taken whole, or refused. */
export function decodeNoteContent(bytes: Uint8Array): string {
  if (bytes.byteLength > NOTE_MAX_BYTES) throw new NoteTooLargeError(bytes.byteLength)
  const text = decodeUtf8(bytes)
  if (text === undefined || isUtf16(text)) throw new NoteEncodingError()
  return text.normalize()
}
