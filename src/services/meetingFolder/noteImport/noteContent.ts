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

/** The document's text without a byte-order mark. It is taken whole and unharmed, or refused. */
export function decodeNoteContent(bytes: Uint8Array): string {
  if (bytes.byteLength > NOTE_MAX_BYTES) throw new NoteTooLargeError(bytes.byteLength)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    throw new NoteEncodingError()
  }
}
