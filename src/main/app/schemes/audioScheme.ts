import fs from 'node:fs'
import { Readable } from 'node:stream'
import { meetingIdFromAudioUrl } from '../../../shared/meetings/meetingAudioUrl.ts'
import type { SchemeHandler } from '../../shell/shell.ts'

/** Inclusive offsets. Absent when there is no usable header, and the whole file is served. */
type ByteRange = { start: number; end: number } | 'unsatisfiable' | undefined

function parseByteRange(header: string | null, size: number): ByteRange {
  const [, first, second] = /^bytes=(\d*)-(\d*)$/.exec(header?.trim() ?? '') ?? []
  if (!first && !second) return undefined

  const start = first ? Number(first) : Math.max(0, size - Number(second))
  const end = first && second ? Math.min(Number(second), size - 1) : size - 1
  return start > end ? 'unsatisfiable' : { start, end }
}

async function streamAudio(file: string, rangeHeader: string | null): Promise<Response> {
  const { size } = await fs.promises.stat(file)
  const range = parseByteRange(rangeHeader, size)
  if (range === 'unsatisfiable') {
    return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${size}` } })
  }

  // Node's declarations and the DOM's name the same stream twice.
  const body = Readable.toWeb(fs.createReadStream(file, range)) as ReadableStream
  return new Response(body, {
    status: range ? 206 : 200,
    headers: {
      'Content-Type': 'audio/wav',
      'Accept-Ranges': 'bytes',
      // A partial copy in the page's media cache would keep failing playback.
      'Cache-Control': 'no-store',
      'Content-Length': String(range ? range.end - range.start + 1 : size),
      ...(range && { 'Content-Range': `bytes ${range.start}-${range.end}/${size}` }),
    },
  })
}

/** Serves a meeting's audio in byte ranges. The id is looked up, never joined into a path. */
export function createAudioSchemeHandler(
  audioPath: (meetingId: string) => string | null,
): SchemeHandler {
  return async (request) => {
    try {
      const meetingId = meetingIdFromAudioUrl(request.url)
      const file = meetingId && audioPath(meetingId)
      if (!file) return new Response('Not found', { status: 404 })
      return await streamAudio(file, request.headers.get('range'))
    } catch {
      // A malformed address, or a file that was deleted a moment ago.
      return new Response('Bad request', { status: 400 })
    }
  }
}
