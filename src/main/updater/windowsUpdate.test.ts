// The real Windows updater against a feed that the signing script has signed.

import fs from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { generateUpdateKeys } from '../../../scripts/feed/updateSignature.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import {
  installerName,
  type Release,
  startUpdateFeed,
} from '../../../test/support/updateFeed/feed.ts'
import { createWindowsUpdates } from '../../../test/support/updateFeed/windowsUpdates.ts'
import { createTranslator } from '../texts/translator.ts'
import { createUpdateArtifactVerifier } from './artifactVerifier.ts'
import { createUpdater } from './updater.ts'

const version = '1.2.0'
const SIGNATURE_ERROR = { state: 'error', errorKind: 'signature' }

/** Kelo 1.1.0, installed, in the middle of a recording whose user agrees to everything. */
async function install(release: Partial<Release>, otherKeys?: string[]) {
  const feed = await startUpdateFeed()
  // Registered before anything else can fail, so the server is closed in any case.
  onTestFinished(feed.close)
  feed.publish({ version, ...release })
  const folder = tempDir()
  // `push` returns the new length, which is at least 1, so the `confirm` below records the
  // question and always agrees.
  const steps: string[] = []

  // Each call makes a new updater on the same folder, as a restart of the application would, so
  // downloads cached by an earlier launch are found again.
  function launch(publisherName?: string) {
    // An empty list is kept, since `??` replaces only a missing one. That is how a build without
    // keys is set up.
    const publicKeys = otherKeys ?? [feed.keys.publicKey]
    const updater = createUpdater({
      updates: createWindowsUpdates({
        version: '1.1.0',
        feed: { url: feed.url, publisherName },
        resourcesDir: folder,
        dataDir: folder,
        handOver: () => steps.push('hand over'),
        // No expected list contains this step, so a plan to install at quit would fail the tests
        // that compare `steps`.
        onQuitPlan: () => steps.push('install at quit'),
      }),
      verifyArtifact: createUpdateArtifactVerifier({ publicKeys, resourcesDir: folder }),
      platform: 'win32',
      isPackaged: true,
      dialogs: { confirm: async () => steps.push('ask') > 0 },
      t: createTranslator().t,
      emit() {},
      recordingPhase: () => 'recording',
      untilNextRecording: () => () => true,
      prepareQuitForUpdate: () => steps.push('discard'),
      armUpdateQuitTimers() {},
    })

    async function settled() {
      // Can be asked right after a request for a download, because `downloadUpdate` shows
      // `downloading` before it returns.
      const isUnderWay = () => ['checking', 'downloading'].includes(updater.getStatus().state)
      await vi.waitUntil(() => !isUnderWay(), { timeout: 30_000, interval: 5 })
      return updater.getStatus()
    }
    function check() {
      updater.checkForUpdates()
      return settled()
    }
    async function download() {
      await check()
      // Does nothing if the check brought no offer, and the status of the check is then returned.
      updater.downloadUpdate()
      return settled()
    }
    return { updater, check, download }
  }

  return { feed, folder, steps, launch }
}

test.each<[string, Partial<Release>, string[]?]>([
  ['a changed installer', { installer: Buffer.from('changed'), signedFor: {} }],
  ['a signature by a wrong key', { signedBy: generateUpdateKeys() }],
  ['a missing signature', { signedBy: null }],
  ['an old installer offered as a new one', { signedFor: { version: '1.0.0' } }],
  ['everything, in a build without keys', {}, []],
])('refuses %s, and leaves the recording alone', async (_, release, keys) => {
  const { feed, steps, launch } = await install(release, keys)

  // Given a publisher's name, the updater checks the file while downloading and never reaches
  // `ready`.
  expect(await launch('Kelo').download()).toEqual(SIGNATURE_ERROR)

  // Without a publisher's name the download passes unchecked, and stays in the cache.
  for (const publisherName of [undefined, 'Kelo']) {
    // Emptied in each round, so the expectation after the loop concerns the last round alone.
    // There the installer comes from the cache and is `ready` despite the publisher's name, which
    // leaves it to `installUpdate` to verify it.
    feed.requests.length = 0
    const { updater, download } = launch(publisherName)
    expect(await download()).toEqual({ state: 'ready', version })
    await updater.installUpdate()
    expect(updater.getStatus()).toEqual(SIGNATURE_ERROR)
  }
  expect(feed.requests).not.toContain(installerName(version))
  // Not even `ask` appears: verification comes before the question, so a refused update costs the
  // user nothing.
  expect(steps).toEqual([])
})

test('installs an update that the next key has signed', async () => {
  const next = generateUpdateKeys()
  // The release is signed with the second key, so a mismatch with the first must not end the
  // verification.
  const keys = [generateUpdateKeys().publicKey, next.publicKey]
  const { steps, launch } = await install({ signedBy: next }, keys)
  const { updater, download } = launch('Kelo')

  await download()
  await Promise.all([updater.installUpdate(), updater.installUpdate()])

  // Two requests at once lead to one question and one hand-over, and the recording is discarded
  // only after the consent.
  expect(steps).toEqual(['ask', 'discard', 'hand over'])
})

test('tells the feed nothing by which it could know this installation again', async () => {
  const { feed, folder, launch } = await install({})
  await launch('Kelo').download()

  const names = feed.headers.flatMap((headers) => Object.keys(headers))
  expect(names.filter((name) => name.startsWith('x-'))).toEqual([])
  // The folder serves as `dataDir`, so an identifier kept between launches would be found here.
  expect(fs.existsSync(path.join(folder, '.updaterId'))).toBe(false)
})

test('offers no older version, and does not take a feed out of reach for one without news', async () => {
  // The missing signature plays no part, as 1.0.0 is below the installed 1.1.0 and its installer
  // is never requested.
  const { feed, launch } = await install({ version: '1.0.0', signedBy: null })
  const { check } = launch()

  expect(await check()).toEqual({ state: 'idle' })
  expect(feed.requests).toEqual(['latest.yml'])
  // The feed is closed again when the test finishes, so `close` has to bear a second call.
  await feed.close()
  expect(await check()).toEqual({ state: 'error', errorKind: 'other' })
})

test('the download of a release that names no installer fails', async () => {
  const { feed, launch } = await install({})
  // Overwrites what `publish` has put there, so it has to follow `install`.
  feed.files.set('latest.yml', Buffer.from(`version: ${version}`))
  expect(await launch().download()).toEqual({ state: 'error', errorKind: 'other' })
})
