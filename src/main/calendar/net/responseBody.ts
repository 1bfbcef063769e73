import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import { PassThrough, type Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import zlib from 'node:zlib'
import { SafeHttpError } from './safeHttpError.ts'

export const MAX_BODY_BYTES = 10 * 1024 * 1024

function decoderFor(contentEncoding = ''): Transform {
  switch (contentEncoding.trim().toLowerCase()) {
    case '':
    case 'identity':
      return new PassThrough()
    case 'gzip':
    case 'x-gzip':
      return zlib.createGunzip()
    case 'deflate':
      return zlib.createInflate()
    case 'br':
      return zlib.createBrotliDecompress()
    default:
      throw new SafeHttpError('unreachable')
  }
}

/** The cap counts decoded bytes as they come, so that a compression bomb is never inflated whole. */
export async function readBody(response: IncomingMessage, onChunk: () => void): Promise<string> {
  if (Number(response.headers['content-length']) > MAX_BODY_BYTES) {
    throw new SafeHttpError('too_large')
  }
  const chunks: Buffer[] = []
  let size = 0
  response.on('data', onChunk)
  try {
    const decoder = decoderFor(response.headers['content-encoding'])
    decoder.on('data', (chunk: Buffer) => {
      size += chunk.length
      if (size > MAX_BODY_BYTES) decoder.destroy(new SafeHttpError('too_large'))
      else chunks.push(chunk)
    })
    await Promise.all([pipeline(response, decoder), once(decoder, 'end')])
  } catch (error) {
    // A refusal or a redirect says enough without its body, which many servers leave out or
    // mark with a coding that it is not in.
    if ((response.statusCode ?? 0) < 300) throw error
  }
  return Buffer.concat(chunks).toString('utf8')
}
