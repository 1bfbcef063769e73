/*
 * Asks the audio scheme handler for a ten-byte file whose digits equal their offsets, so a body
 * shows at once which bytes were sent. Only one meeting id is known to the lookup.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { meetingAudioUrl } from '../../../shared/meetings/meetingAudioUrl.ts'
import { createAudioSchemeHandler } from './audioScheme.ts'

/**
 * Cyrillic letters and a space make the id depend on being encoded and decoded correctly.
 */
const ID = 'Встреча A1'

function get(url: string, range?: string) {
  const file = path.join(tempDir(), 'audio.wav')
  fs.writeFileSync(file, '0123456789')
  const handler = createAudioSchemeHandler((id) => (id === ID ? file : null))
  return handler(new Request(url, { headers: range ? { range } : {} }))
}

// A suffix counts from the end: "-2" starts at 10 - 2 = 8, "-99" stops at 0, and "-0" starts at
// 10, past the last offset, 9. A header with no numbers or several ranges gets the whole file.
test.each([
  [undefined, 200, '0123456789', null],
  ['bytes=-', 200, '0123456789', null],
  ['bytes=0-1,4-5', 200, '0123456789', null],
  ['bytes=0-0', 206, '0', 'bytes 0-0/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
  ['bytes=-2', 206, '89', 'bytes 8-9/10'],
  ['bytes=-99', 206, '0123456789', 'bytes 0-9/10'],
  ['bytes=-0', 416, '', 'bytes */10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=5-4', 416, '', 'bytes */10'],
])('the range %s gives %i', async (range, status, body, contentRange) => {
  const response = await get(meetingAudioUrl(ID), range)

  expect([response.status, await response.text()]).toEqual([status, body])
  expect(response.headers.get('content-range')).toBe(contentRange)
  // The 416 answer has no body and sets no length.
  expect(response.headers.get('content-length')).toBe(body ? String(body.length) : null)
})

test.each([
  [meetingAudioUrl('unknown'), 404],
  [`kelo-audio://other/${encodeURIComponent(ID)}`, 404],
  ['kelo-audio://meeting/%E0%A4%A', 400],
])('answers %s with %i', async (url, status) => {
  expect((await get(url)).status).toBe(status)
})
