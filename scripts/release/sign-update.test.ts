// The digest step and the signing step, as the pipeline runs them.

import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { verifySignedUpdate } from '../../src/main/updater/signature.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { manifestOf } from '../../test/support/updateFeed/feed.ts'
import { generateUpdateKeys } from '../feed/updateSignature.ts'
import { ROOT } from '../lib/project.ts'

/**
 * The pair is made anew on each run, so no key is stored with the tests.
 */
const { privateKey, publicKey } = generateUpdateKeys()
/**
 * The first test signs with these values as they stand, so it also shows that a trailing newline
 * on the private key and a leading space on the public one do no harm.
 */
const KEYS = { KELO_UPDATE_SIGNING_KEY: `${privateKey}\n`, KELO_UPDATE_PUBLIC_KEY: ` ${publicKey}` }
const PAYLOAD = {
  version: '1.2.0',
  filename: 'Kelo-1.2.0-x64-setup.exe',
  sha512: createHash('sha512').update('installer').digest('base64'),
}

/** Runs a step from another folder than the project's, which has this `dist`. */
function runStep(name: string, args: string[], env = {}, dist: Record<string, string> = {}) {
  const root = tempDir()
  // Links stand in for copies, so the root looks like a project while its `dist` holds just what
  // the test gives.
  for (const item of ['scripts', 'src', 'packages', 'node_modules']) {
    fs.symlinkSync(path.join(ROOT, item), path.join(root, item))
  }
  fs.mkdirSync(path.join(root, 'dist'))
  for (const [file, text] of Object.entries(dist)) fs.writeFileSync(`${root}/dist/${file}`, text)
  const output = path.join(root, 'output')
  // This line is there before the step runs. Finding it again below proves that the step appends
  // to the output file and does not overwrite it.
  fs.writeFileSync(output, 'earlier=1\n')

  // Node normally follows a link to its real path, and the modules would then load from the real
  // project instead of from this root.
  const inThisRoot = ['--preserve-symlinks', '--preserve-symlinks-main']
  const script = path.join(root, 'scripts/release', `${name}.ts`)
  // The child gets `env` and the output path, not the environment of the test run, so keys set in
  // a developer's shell cannot change a result. Its working folder is a second empty one, where a
  // path relative to it would find no `dist`.
  const { status, stdout, stderr } = spawnSync(process.execPath, [...inThisRoot, script, ...args], {
    cwd: tempDir(),
    env: { ...env, GITHUB_OUTPUT: output },
    encoding: 'utf8',
  })
  // Only lines that end in a newline match. Dropping the whole match leaves a pair of name and
  // value, which becomes an entry of the object.
  const lines = fs.readFileSync(output, 'utf8').matchAll(/^(\w+)=(.*)\n/gm)
  const { earlier, ...handedOn } = Object.fromEntries([...lines].map((line) => line.slice(1)))
  expect(earlier).toBe('1')
  return { status, log: stdout + stderr, handedOn }
}

test('the digest of the built file is handed on and signed, and no secret is printed', () => {
  // The digest in this manifest is wrong and its lines end in CRLF. The step must hash the file
  // itself, and no carriage return may end up in the values.
  const dist = {
    'latest-x64.yml': manifestOf({ ...PAYLOAD, sha512: 'stale' }).replaceAll('\n', '\r\n'),
    [PAYLOAD.filename]: 'installer',
  }
  const digest = runStep('artifact-digest', ['win', 'x64'], {}, dist)
  expect([digest.status, digest.handedOn]).toEqual([0, PAYLOAD])

  // The values go on as positional arguments, so this also depends on the digest step writing
  // version, filename and sha512 in that order; the comparison above ignores order.
  const { status, log, handedOn } = runStep('sign-update', Object.values(digest.handedOn), KEYS)
  // The whole log is compared, so one extra printed line would fail the test.
  expect([status, log]).toEqual([0, '[sign-update] signed Kelo-1.2.0-x64-setup.exe (1.2.0)\n'])
  expect(verifySignedUpdate(PAYLOAD, handedOn.signature, [publicKey])).toEqual({ ok: true })
})

test.each([
  [undefined, /no manifest snapshot at .*dist.latest-x64.yml — build this target first/],
  ['  version: 1.2.0\n  - url: a.exe', /no `version:` field/],
  ['version: 1.2.0\nfiles: []', /latest-x64.yml lists no files/],
  ['version: 1.2.0\n  - url: a.zip', /the manifest lists no .exe installer/],
  ['version: 1.2.0\n  - url: ../output.exe', /lists an unsafe file name/],
])('the digest step refuses the manifest %j', (manifest, message) => {
  // An undefined `dist` falls back to the empty default of `runStep`, so the folder exists but
  // holds no manifest.
  const dist = manifest === undefined ? undefined : { 'latest-x64.yml': manifest }

  const result = runStep('artifact-digest', ['win', 'x64'], {}, dist)

  expect(result).toEqual({ status: 1, log: expect.stringMatching(message), handedOn: {} })
})

test.each([
  ['no keys', { KELO_UPDATE_SIGNING_KEY: ' ', KELO_UPDATE_PUBLIC_KEY: '' }, /var: KELO_UPDATE_SIG/],
  ['a damaged key', { KELO_UPDATE_SIGNING_KEY: privateKey.slice(0, 60) }, /] signing failed: /],
  ['a mismatched pair', { KELO_UPDATE_PUBLIC_KEY: generateUpdateKeys().publicKey }, /do not match/],
])('the signing step refuses %s', (_, env, message) => {
  // The case comes last and overrides the good keys. A private key of one space must count as
  // missing.
  const result = runStep('sign-update', Object.values(PAYLOAD), { ...KEYS, ...env })

  expect(result).toEqual({ status: 1, log: expect.stringMatching(message), handedOn: {} })
  // An error text that quoted the key would show up as a run of forty base64 characters.
  expect(result.log).not.toMatch(/[\w+/]{40}/)
})
