// The five commands in their order, ending at the real Windows updater.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import fs from 'node:fs'
import net from 'node:net'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { createTranslator } from '../../src/main/texts/translator.ts'
import { createUpdateArtifactVerifier } from '../../src/main/updater/artifactVerifier.ts'
import { createUpdater } from '../../src/main/updater/updater.ts'
import { listenOnLoopback } from '../../test/support/listen.ts'
import { releasableCheckout } from '../../test/support/release/checkout.ts'
import { runScript } from '../../test/support/release/runScript.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { createWindowsUpdates } from '../../test/support/updateFeed/windowsUpdates.ts'
import { generateUpdateKeys } from '../feed/updateSignature.ts'
import { bumpPatch } from './bump-patch.ts'

/**
 * Runs the real script as a child process and gives the address of its feed.
 */
async function serveFeed(root: string, ...flags: string[]): Promise<string> {
  // The script refuses port 0, so a probe finds a free port first. It must have closed before the
  // script can bind that port.
  const probe = net.createServer()
  const port = await listenOnLoopback(probe)
  await once(probe.close(), 'close')

  const script = path.join(import.meta.dirname, 'serve-feed.ts')
  const server = spawn(process.execPath, [script, '--port', String(port), root, ...flags])
  onTestFinished(() => void server.kill())
  // The script prints to stdout only once it listens, so the first output means success and gives
  // undefined. The text of stderr is complete only when the stream ends, which is when the script
  // has failed.
  const failure = await Promise.race([
    once(server.stdout, 'data').then(() => undefined),
    text(server.stderr),
  ])
  if (failure === undefined) return `http://127.0.0.1:${port}/releases/win-x64`
  // Another test may have been given the port since the probe let go of it.
  if (failure.includes('EADDRINUSE')) return serveFeed(root, ...flags)
  throw new Error(failure)
}

/** What becomes of an installed 1.0.9 whose user asks for the update. */
async function update(url: string, publicKey: string): Promise<string | undefined> {
  const folder = tempDir()
  // Settled by whichever comes first, the hand-over to the installer or an error. Later calls to
  // resolve have no effect.
  const { promise, resolve } = Promise.withResolvers<string | undefined>()
  const updater = createUpdater({
    updates: createWindowsUpdates({
      version: '1.0.9',
      feed: { url, publisherName: 'Kelo' },
      resourcesDir: folder,
      dataDir: folder,
      handOver: () => resolve('handed over'),
    }),
    verifyArtifact: createUpdateArtifactVerifier({ publicKeys: [publicKey], resourcesDir: folder }),
    platform: 'win32',
    isPackaged: true,
    dialogs: { confirm: async () => true },
    t: createTranslator().t,
    // Plays the user's part: each state that the updater reports triggers the next step, from
    // available to download and from ready to install. Waiting for setImmediate keeps these calls
    // from running inside the updater's own emit.
    emit: ({ state, errorKind }) =>
      setImmediate(() => {
        if (state === 'available') updater.downloadUpdate()
        if (state === 'ready') void updater.installUpdate()
        if (state === 'error') resolve(errorKind)
      }),
    recordingPhase: () => 'idle',
    untilNextRecording: () => () => true,
    prepareQuitForUpdate() {},
    armUpdateQuitTimers() {},
  })
  updater.checkForUpdates()
  return promise
}

// Each command uses what the one before it left in the checkout: the key pair, the raised version,
// the stashed build, then the signed feed.
test('a local feed takes the updater to its hand-over, and a corrupted one to a refusal', async () => {
  const checkout = releasableCheckout(tempDir())
  const { file } = checkout
  const run = (line: string, env = {}) =>
    runScript(`localFeed/${line}`.split(' '), { ...checkout.env, ...env }, checkout.root)
  checkout.setVersion('1.0.9')
  // A file that is already there, readable by others, shows that gen-keys replaces it: a mode
  // given on writing applies only to a file that is being created.
  fs.writeFileSync(file('key'), 'an older key', { mode: 0o644 })

  const { stdout } = await run('gen-keys key', { GITHUB_ENV: file('env') })
  const publicKey =
    /^KELO_UPDATE_PUBLIC_KEY=(.+)\n$/.exec(fs.readFileSync(file('env'), 'utf8'))?.[1] ?? ''
  expect(fs.statSync(file('key')).mode & 0o777).toBe(0o600)
  expect(stdout).not.toContain(fs.readFileSync(file('key'), 'utf8'))

  // The patch is raised as a number, so 9 becomes 10. The result must count as newer than the
  // installed 1.0.9, which a comparison of plain text would deny.
  expect((await run('bump-patch package.json')).stdout).toBe('[bump-patch] 1.0.9 -> 1.0.10\n')

  // The second key stands in the environment to show that build-variant overrides it, so that the
  // variant trusts the throwaway key alone.
  const keys = { KELO_UPDATE_PUBLIC_KEY: publicKey, KELO_UPDATE_PUBLIC_KEY_NEXT: 'a real key' }
  const build = (feed: string) => run(`build-variant --feed ${feed} --stash newer`, keys)
  // The host merely begins with localhost. The pattern wants a port or a slash right after the
  // name, so it does not match.
  expect((await build('http://localhost.example.com/feed')).stderr).toContain('refusing feed')
  expect(await build('http://localhost:8443/releases/win-x64')).toMatchObject({ status: 0 })
  expect(checkout.baked()).toEqual({ ...keys, KELO_UPDATE_PUBLIC_KEY_NEXT: '' })

  const assemble = (key: string) =>
    run(`assemble-feed --dist newer --out feed --private-key-file key --public-key ${key}`)
  // A public key from another pair does not fit the signature, and the refusal must come before
  // the feed folder is made.
  const mismatch = await assemble(generateUpdateKeys().publicKey)
  expect(mismatch.stderr).toMatch(/^\[assemble-feed\] refusing to upload/)
  expect([mismatch.status, fs.existsSync(file('feed'))]).toEqual([1, false])
  await assemble(publicKey)

  expect(await update(await serveFeed(file('feed')), publicKey)).toBe('handed over')
  // The files on disk are the same as before. The server alters the first character of the
  // signature as it sends it, so the download succeeds and the check of the signature fails.
  expect(await update(await serveFeed(file('feed'), '--corrupt-sig'), publicKey)).toBe('signature')
})

// Without the check, only the last digits would be raised: 1.0.2-beta.1 would become 1.0.2-beta.2,
// and 1.0 would become 1.1.
test.each(['1.0.2-beta.1', '1.0'])('the version %s cannot be raised', (version) => {
  expect(() => bumpPatch(version)).toThrow('must be plain x.y.z')
})
