/*
 * Tries the verifier against a running feed and real files on disk, from reading the feed's
 * address to the final verdict. The setup publishes one version, writes the config and the
 * download into a temporary directory and hands out their paths, so that a test can spoil one
 * piece and verify again. The table at the end needs none of this: it checks how the installer's
 * name is taken from a manifest.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempDir } from '../../../test/support/tempDir.ts'
import { installerName, startUpdateFeed } from '../../../test/support/updateFeed/feed.ts'
import { artifactFileNameFromUpdateInfo, createUpdateArtifactVerifier } from './artifactVerifier.ts'

const filename = installerName('1.2.0')
const NO_SIGNATURE = { ok: false, reason: `no signature published for ${filename}` }

async function setUp() {
  const feed = await startUpdateFeed()
  // Registered before the remaining steps, so the feed is closed even if one of them throws.
  onTestFinished(feed.close)
  feed.publish({ version: '1.2.0' })
  const resourcesDir = tempDir()
  const config = path.join(resourcesDir, 'app-update.yml')
  const filePath = path.join(resourcesDir, 'downloaded')
  // Neither the carriage return nor the doubled slash may reach the address that is built from
  // this line.
  fs.writeFileSync(config, `provider: generic\r\nurl: ${feed.url}//\r\n`)
  fs.writeFileSync(filePath, feed.files.get(filename) ?? '')
  const verifier = createUpdateArtifactVerifier({ publicKeys: [feed.keys.publicKey], resourcesDir })
  return {
    feed,
    config,
    filePath,
    verify: () => verifier({ version: '1.2.0', filename, filePath }),
  }
}

test('passes a signed file, and refuses once the file or the address of the feed is gone', async () => {
  const { feed, config, filePath, verify } = await setUp()
  expect(await verify()).toEqual({ ok: true })
  // One request is enough: the installer's bytes are read from disk, not from the feed.
  expect(feed.requests).toEqual([`${filename}.sig`])

  // The file goes first, while the config still leads to a good signature, so this refusal comes
  // from hashing. Without the config the verifier stops before it fetches or hashes anything.
  fs.rmSync(filePath)
  expect(await verify()).toEqual({ ok: false, reason: expect.stringMatching(/^cannot read /) })
  fs.rmSync(config)
  expect(await verify()).toMatchObject({ reason: expect.stringMatching(/^update feed URL unk/) })
})

test('gives up on a signature that never ends, or that is far too long', async () => {
  const { feed, verify } = await setUp()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())

  feed.stallOnce(`${filename}.sig`)
  const stalled = verify()
  // Time may jump only once the request has arrived, so that the abort hits a fetch already under
  // way.
  await vi.waitUntil(() => feed.requests.length > 0, { timeout: 20_000, interval: 20 })
  vi.advanceTimersByTime(30_000)
  expect(await stalled).toEqual(NO_SIGNATURE)

  // Trimmed, this would still be the good signature; its size alone, far above the limit of 4096
  // bytes, gets it refused.
  const padded = `${feed.files.get(`${filename}.sig`)}${' '.repeat(100_000)}`
  feed.files.set(`${filename}.sig`, Buffer.from(padded))
  expect(await verify()).toEqual(NO_SIGNATURE)
})

// An .exe in any letter case beats the list's order; failing that the first url counts, and the
// path comes last. Decoding happens before the final cut, so `..%5C..%2FKelo.exe` becomes
// `..\../Kelo.exe` and loses its folders. `100%.zip` cannot be decoded and is kept as written.
test.each([
  [['Kelo.exe.blockmap', 'Kelo.EXE'], undefined, 'Kelo.EXE'],
  [['win/Kelo%20Setup.exe'], undefined, 'Kelo Setup.exe'],
  [['..%5C..%2FKelo.exe'], undefined, 'Kelo.exe'],
  [['100%.zip'], 'old.exe', '100%.zip'],
  [[], 'old.exe', 'old.exe'],
  [['win/'], undefined, undefined],
  [[], undefined, undefined],
])('the installer among %j with the path %s is %s', (urls, path, name) => {
  const files = urls.map((url) => ({ url }))

  expect(artifactFileNameFromUpdateInfo({ version: '1.2.0', files, path })).toBe(name)
})
