/*
 * Sends raw HTTP requests to a real feed server on a loopback port and compares the status, body
 * and Content-Range of what comes back. Every request gets a server and a temporary folder of its
 * own, so the cases share no state. One table covers byte ranges, the other covers paths and
 * methods that must yield no content.
 */
import { once } from 'node:events'
import http from 'node:http'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { listenOnLoopback } from '../../test/support/listen.ts'
import { writeFiles } from '../../test/support/release/binaries.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { createFeedServer } from './feedServer.ts'

const FEED = '/releases/win-x64'

async function ask(target: string, options: http.RequestOptions = {}) {
  const files = { [`root${FEED}/setup.exe`]: '0123456789', 'secret.txt': 'secret' }
  // The secret lies one level above the served root, so a path that escaped would find a real file
  // and show its text in the answer.
  const server = createFeedServer({ root: path.join(writeFiles(tempDir(), files), 'root') })
  const port = await listenOnLoopback(server)
  onTestFinished(() => void server.close())

  // Not `fetch`, which would tidy the target before sending it.
  const request = http.request({ host: '127.0.0.1', port, path: target, agent: false, ...options })
  const [response] = await once(request.end(), 'response')
  return [response.statusCode, await text(response), response.headers['content-range']]
}

// The file has 10 bytes. A suffix of 3 starts at 10 - 3 = 7, and one of 20 is held at 0. An end of
// 20 is cut to 9. Starting at 10 is past the end, and "bytes=-" counts as a suffix of zero bytes,
// which also starts at 10. Two ranges at once are ignored, and the whole file is sent.
test.each([
  ['bytes=2-5', 206, '2345', 'bytes 2-5/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=5-', 206, '56789', 'bytes 5-9/10'],
  ['bytes=8-20', 206, '89', 'bytes 8-9/10'],
  ['bytes=-20', 206, '0123456789', 'bytes 0-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=-', 416, '', 'bytes */10'],
  ['bytes=0-1,3-4', 200, '0123456789', undefined],
])('answers the range %s', async (range, ...answer) => {
  expect(await ask(`${FEED}/setup.exe?noCache=1`, { headers: { range } })).toEqual(answer)
})

// Parsing the URL already resolves a plain "..", so /../secret.txt becomes /secret.txt, which the
// root lacks: 404. An encoded slash survives the parsing and shows its ".." only once decoded:
// 403. A lone %ff is no valid UTF-8, so decoding throws: 400.
test.each([
  ['GET', `${FEED}/..%2f..%2f..%2fsecret.txt`, 403],
  ['GET', '/%2e%2e%2fsecret.txt', 403],
  ['GET', '/../secret.txt', 404],
  ['GET', `${FEED}/..%5c..%5c..%5csecret.txt`, 403],
  ['GET', `${FEED}/%00`, 403],
  ['GET', `${FEED}/setup.exe::$DATA`, 403],
  ['GET', `${FEED}/C:/Windows/win.ini`, 403],
  ['GET', `${FEED}/setup.exe%20`, 403],
  ['GET', '/%ff', 400],
  ['GET', FEED, 404],
  ['GET', `${FEED}/setup.exe/below`, 404],
  ['POST', `${FEED}/setup.exe`, 405],
  ['HEAD', `${FEED}/setup.exe`, 200],
])('%s %s gives %i and no body', async (method, target, status) => {
  expect(await ask(target, { method })).toEqual([status, '', undefined])
})
