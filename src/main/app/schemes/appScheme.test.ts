/*
 * Requests addresses from the app scheme handler over a temporary folder and checks the body, the
 * headers or the status. Files lie both inside and beside the served folder, so a path that climbs
 * out has something real to reach.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { createAppSchemeHandler } from './appScheme.ts'

function get(address: string) {
  const root = tempDir()
  for (const file of [
    'ui/index.html',
    'ui/assets/a.WOFF2',
    'ui/notes.bin',
    'ui-evil/a',
    'secret',
  ]) {
    fs.mkdirSync(path.dirname(path.join(root, file)), { recursive: true })
    // Each file holds its own path as text, so the body shows which file was served.
    fs.writeFileSync(path.join(root, file), file)
  }
  return createAppSchemeHandler(path.join(root, 'ui'))(new Request(`app://kelo${address}`))
}

test.each([
  ['/?lang=en#top', 'ui/index.html', 'text/html', true],
  ['/assets/a.WOFF2', 'ui/assets/a.WOFF2', 'font/woff2', false],
  ['/notes.bin', 'ui/notes.bin', 'application/octet-stream', false],
])('serves %s', async (address, body, type, hasPolicy) => {
  const response = await get(address)

  expect(await response.text()).toBe(body)
  expect(response.headers.get('content-type')).toBe(type)
  expect(response.headers.has('content-security-policy')).toBe(hasPolicy)
})

// An encoded slash keeps ".." from being resolved by the URL parser, so the handler itself has to
// refuse it. "/assets" exists but is a folder, which cannot be read as a file.
test.each([
  ['/..%2Fsecret', 403],
  ['/..%2Fui-evil/a', 403],
  ['/assets', 404],
  ['/missing.js', 404],
])('answers %s with %i', async (address, status) => {
  expect((await get(address)).status).toBe(status)
})
