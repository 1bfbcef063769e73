// The release pipeline as real processes, against a real S3 server.

import fs from 'node:fs'
import { expect, onTestFinished, test, vi } from 'vitest'
import { builtInPins } from '../../src/main/models/pins.ts'
import { createUpdateArtifactVerifier } from '../../src/main/updater/artifactVerifier.ts'
import { machO, writeFiles } from '../../test/support/release/binaries.ts'
import { startBucket } from '../../test/support/release/bucket.ts'
import { releasableCheckout } from '../../test/support/release/checkout.ts'
import { runScript } from '../../test/support/release/runScript.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { generateUpdateKeys } from '../feed/updateSignature.ts'

// Each test starts some twenty processes.
vi.setConfig({ testTimeout: 180_000 })

/**
 * One pair serves all tests. The public key is in every run's environment, the private one only in
 * runs that are given SIGNING.
 */
const keys = generateUpdateKeys()
const SIGNING = { KELO_UPDATE_SIGNING_KEY: keys.privateKey }
const WIN = 'releases/win-x64/'
const EXE = 'application/vnd.microsoft.portable-executable'
const installer = (version: string) => `Kelo-${version}-x64-setup.exe`

/**
 * Gives each test its own bucket and checkout, at version 1.0.0. A test sets front.fault to spoil
 * chosen requests, and uses admin to look into the bucket or put files there.
 */
async function startPipeline() {
  const { front, admin, env: bucketEnv, close } = await startBucket(tempDir())
  onTestFinished(close)
  front.isPublic = true
  const checkout = releasableCheckout(tempDir())
  checkout.setVersion('1.0.0')
  const output = checkout.file('output')
  const env = {
    ...bucketEnv,
    ...checkout.env,
    KELO_API_BASE_URL: 'https://api.example.com',
    KELO_UPDATE_PUBLIC_KEY: keys.publicKey,
    GITHUB_OUTPUT: output,
  }

  // The output file and the recorded requests are emptied first, so that the result describes this
  // run alone. The line is split at spaces, so no argument can contain one.
  async function run(line: string, more: NodeJS.ProcessEnv = {}) {
    fs.writeFileSync(output, '')
    front.requests.length = 0
    const result = await runScript(`release/${line}`.split(' '), { ...env, ...more }, checkout.root)
    // Holds for every run of every test, failed ones included.
    for (const secret of [keys.privateKey, env.KELO_S3_SECRET_ACCESS_KEY]) {
      expect(result.stdout + result.stderr).not.toContain(secret)
    }
    // Reads back the name=value lines that a step hands on to the next one.
    const values = fs.readFileSync(output, 'utf8').matchAll(/^(\w+)=(.*)$/gm)
    return {
      ...result,
      handedOn: Object.fromEntries([...values].map((match) => match.slice(1))),
      writes: front.requests
        .filter(({ method }) => method !== 'GET')
        .map(({ key, headers }) => [key, headers['content-type'], headers['content-disposition']]),
    }
  }

  return {
    front,
    admin,
    checkout,
    env,
    async succeeds(line: string, more?: NodeJS.ProcessEnv) {
      const result = await run(line, more)
      expect(result.status, result.stderr).toBe(0)
      return result
    },
    // A refusal must come before the first upload: exit code 1 and not one request other than GET.
    async refuses(line: string, message: string, more?: NodeJS.ProcessEnv) {
      const { status, stderr, writes } = await run(line, more)
      expect(stderr).toContain(message)
      expect([status, writes]).toEqual([1, []])
    },
    run,
    // Sorted as text, so 1.0.10 comes before 1.0.9, and digits come before "latest".
    published: async () => (await admin.list(WIN)).map((key) => key.slice(WIN.length)).sort(),
  }
}

test('Windows goes from the gate to a release that the application accepts', async () => {
  const { succeeds, refuses, front, admin, checkout, env } = await startPipeline()
  const next = generateUpdateKeys()
  // Values left in the environment that must not reach the build: the expected baked settings have
  // no feed URL, and take the models URL from the download domain.
  const stray = { KELO_UPDATE_FEED_URL: 'https://example.org', KELO_MODELS_BASE_URL: 'stray' }
  const rotation = { KELO_UPDATE_PUBLIC_KEY_NEXT: next.publicKey }

  // The bucket is still empty, so any version counts as newer.
  const gate = await succeeds('check-release-needed win x64')
  expect(gate.handedOn).toEqual({ should_publish: 'true' })

  await succeeds('release win x64 --build-only', { ...stray, ...rotation })
  expect(front.requests).toEqual([])
  expect(checkout.baked()).toEqual({
    KELO_API_BASE_URL: 'https://api.example.com',
    KELO_MODELS_BASE_URL: `${env.KELO_S3_DOWNLOAD_DOMAIN}/models`,
    KELO_UPDATE_PUBLIC_KEY: keys.publicKey,
    ...rotation,
  })

  // Signing is a step of its own: only sign-update gets the private key, and the publishing run
  // gets just the signature.
  const { version, filename, sha512 } = (await succeeds('artifact-digest win x64')).handedOn
  const signing = await succeeds(`sign-update ${version} ${filename} ${sha512}`, SIGNING)
  const signed = { KELO_UPDATE_SIGNATURE: signing.handedOn.signature }
  const { writes } = await succeeds('release win x64 --skip-build', signed)
  // The order matters. The manifest comes last, so it never names an installer that is not there
  // yet.
  expect(writes).toEqual([
    [WIN + filename, EXE, undefined],
    [`${WIN + filename}.blockmap`, 'application/octet-stream', undefined],
    [`${WIN + filename}.sig`, 'text/plain', undefined],
    [`${WIN}Kelo-latest-x64.exe.sig`, 'text/plain', undefined],
    [`${WIN}Kelo-latest-x64.exe`, EXE, 'attachment; filename="Kelo-1.0.0-x64.exe"'],
    [`${WIN}latest.yml`, 'text/yaml', undefined],
  ])

  // Takes the installer back out of the bucket and gives it to the application's own verifier,
  // with the public key that was baked in.
  const filePath = checkout.file('downloaded.exe')
  fs.writeFileSync(filePath, await admin.getObject(WIN + filename))
  const verify = createUpdateArtifactVerifier({
    publicKeys: [keys.publicKey],
    resourcesDir: checkout.file('dist/win-unpacked/resources'),
  })
  expect(await verify({ version, filename, filePath })).toEqual({ ok: true })

  const again = await succeeds('check-release-needed win x64')
  expect(again.stdout).toContain('published=1.0.0 local=1.0.0 → should_publish=false')
  // The gate wants a strictly newer version, so publishing 1.0.0 a second time is refused.
  await refuses('release win x64', 'already published 1.0.0 is not strictly less', signed)
})

test('a build that is not the right one, or not signed, never reaches the bucket', async () => {
  const { succeeds, refuses, front, checkout, env } = await startPipeline()
  const publish = 'release win x64 --skip-build'
  // Nothing has been built yet, so there is nothing that --skip-build could upload.
  await refuses(publish, 'no packaged win x64 app found', SIGNING)
  await succeeds('release win x64 --build-only')

  // A signature of blanks counts as none, and no private key is given to make one.
  await refuses(publish, 'no update signature available', { KELO_UPDATE_SIGNATURE: ' ' })
  // A wrong signature is refused even though the private key is at hand to make a right one.
  await refuses(publish, 'refusing to upload', { ...SIGNING, KELO_UPDATE_SIGNATURE: 'AAAA' })
  // The packaged app holds the feed address of its build, which no longer fits the changed domain.
  await refuses(publish, 'points at a different update feed', {
    ...SIGNING,
    KELO_S3_DOWNLOAD_DOMAIN: `${env.KELO_S3_DOWNLOAD_DOMAIN}/moved`,
  })

  // A published version that cannot be read must stop the release, and not pass for an empty
  // bucket.
  front.fault = () => ({ status: 403 })
  await refuses(publish, 'latest.yml": HTTP 403', SIGNING)
  front.fault = () => undefined

  // The snapshot is still that of 1.0.0, so the earlier build does not belong to this version.
  checkout.setVersion('1.0.1')
  await refuses(publish, 'latest-x64.yml is of version 1.0.0', SIGNING)
  checkout.setVersion('1.0.0')

  // The installer still exists under its name, so only its digest can show the damage.
  fs.truncateSync(checkout.file(`dist/${installer('1.0.0')}`), 4)
  await refuses(publish, 'does not have the digest that the manifest gives', SIGNING)
  fs.rmSync(checkout.file(`dist/${installer('1.0.0')}`))
  await refuses(publish, `dist: ${installer('1.0.0')}`, SIGNING)

  // The failed check also takes away the earlier build's snapshot.
  writeFiles(checkout.root, { 'node_modules/sherpa-onnx-win-x64/onnxruntime.dll': machO('x64') })
  // A macOS binary under the name of a DLL: the contents decide, not the ending.
  await refuses('release win x64', 'onnxruntime.dll: not a Windows PE binary', SIGNING)
  await refuses(publish, 'no win x64 manifest at', SIGNING)

  // With the folder gone, the package must be fetched again; at the locked version it would be
  // skipped. The appended bytes then change the tarball's digest.
  fs.rmSync(checkout.file('node_modules/sherpa-onnx-win-x64'), { recursive: true })
  fs.appendFileSync(checkout.file('registry/sherpa-onnx-win-x64-1.0.0.tgz'), 'tampered')
  await refuses('release win x64', 'does not have the digest', SIGNING)

  // Both gaps must appear in one message, so that they can be mended together.
  const pins = builtInPins()
  pins.asr.files['tokens.txt'] = { bytes: 1, sha256: null }
  pins.diar.revision = null
  writeFiles(checkout.root, { 'src/main/models/pins.json': JSON.stringify(pins) })
  await refuses(publish, 'asr: no digest for tokens.txt\n[release]   diar: no revision', SIGNING)
})

test('a broken upload is completed by a second run, and only then is the oldest pruned', async () => {
  const { succeeds, run, front, admin, checkout, published } = await startPipeline()
  const filesOf = (version: string) =>
    ['', '.blockmap', '.sig'].map((ending) => installer(version) + ending)
  // These names carry no version and are overwritten by each release, so pruning must leave them
  // alone.
  const STABLE = ['Kelo-latest-x64.exe', 'Kelo-latest-x64.exe.sig', 'latest.yml']
  // Uses run and not succeeds, because one of these releases is meant to fail.
  const releaseVersion = (version: string) => {
    checkout.setVersion(version)
    return run('release win x64', SIGNING)
  }
  await releaseVersion('1.0.8')
  await releaseVersion('1.0.9')

  // Cuts the upload of the alias only; the key of its signature ends in .sig and does not match.
  front.fault = ({ key }) => (key.endsWith('Kelo-latest-x64.exe') ? 'cut' : undefined)
  const broken = await releaseVersion('1.0.10')
  expect(broken.status).toBe(1)
  // Only the alias is written with a content-disposition, so this counts the attempts at it: five
  // before the run gives up.
  expect(broken.writes.filter(([, , savedAs]) => savedAs)).toHaveLength(5)
  // The manifest would have followed the alias, so users are still offered 1.0.9.
  expect(String(await admin.getObject(`${WIN}latest.yml`))).toContain('version: 1.0.9')
  expect(await published()).toEqual(expect.arrayContaining(['1.0.8', '1.0.9'].flatMap(filesOf)))

  front.fault = () => undefined
  // The published version is still 1.0.9, so the gate lets 1.0.10 through again. Now 1.0.8 goes,
  // which also shows that versions are compared as numbers: as text, 1.0.10 would be the oldest.
  await succeeds('release win x64 --skip-build', SIGNING)
  expect(await published()).toEqual([...filesOf('1.0.10'), ...filesOf('1.0.9'), ...STABLE])

  // Both strays have higher versions than the coming 1.1.0. The release just published must stay
  // all the same, while 1.0.9 and 1.0.10 are pruned.
  const strays = ['8.0.0', '9.0.0'].map(installer)
  for (const name of strays) await admin.putObject(WIN + name, 'left by a failed publish')
  await releaseVersion('1.1.0')
  expect(await published()).toEqual([...filesOf('1.1.0'), ...strays, ...STABLE])
})

test('a manifest that users cannot read fails the release, and nothing is pruned', async () => {
  const { run, front, admin, checkout, published } = await startPipeline()
  const old = ['0.1.0', '0.2.0'].map(installer)
  for (const name of old) await admin.putObject(WIN + name, 'an old installer')

  // Signed requests still work, so the upload succeeds and only the check of public access fails.
  front.isPublic = false
  const closed = await run('release win x64', SIGNING)
  expect(closed.stderr).toContain('latest.yml is NOT publicly readable (HTTP 403)')

  // The failed run has already uploaded its manifest, so the next one needs a newer version to
  // pass the gate.
  checkout.setVersion('1.0.1')
  // Imitates a cache that still serves the previous manifest to users, while signed requests see
  // the new one.
  const cached = { status: 200, body: 'version: 1.0.0' }
  front.fault = ({ isAnonymous }) => (isAnonymous ? cached : undefined)
  const stale = await run('release win x64', SIGNING)
  expect(stale.stderr).toContain('serves version 1.0.0, not the published 1.0.1')

  checkout.setVersion('1.0.2')
  front.fault = ({ isAnonymous }) => (isAnonymous ? 'cut' : undefined)
  const unreachable = await run('release win x64', SIGNING)
  expect(unreachable.stderr).toMatch(/latest\.yml cannot be reached \(\w+\)/)

  expect([closed.status, stale.status, unreachable.status]).toEqual([1, 1, 1])
  // Three versions newer than these were uploaded, yet both are still there, because pruning comes
  // after the public check.
  expect(await published()).toEqual(expect.arrayContaining(old))
})

test('macOS bakes no key, refuses an unsigned bundle, and publishes Cyrillic names', async () => {
  const { succeeds, refuses, admin, checkout } = await startPipeline()
  const MAC = 'releases/mac-arm64/'
  const DMG = 'application/x-apple-diskimage'

  // No platform is named here: arm64 alone means macOS.
  await refuses('release arm64', 'codesign: expected "Authority=Developer ID Application"')
  // The settings were baked before the signature check failed, so they can be read after the
  // refusal. The key is empty although the environment has one.
  expect(checkout.baked()).toMatchObject({ KELO_UPDATE_PUBLIC_KEY: '' })

  // Only a Mac can pass that check, so the snapshot that would follow it is made by hand.
  fs.renameSync(checkout.file('dist/latest-mac.yml'), checkout.file('dist/latest-mac-arm64.yml'))
  const { writes } = await succeeds('release mac arm64 --skip-build', SIGNING)

  // No .sig files are uploaded, even with the signing key given. The alias and its download name
  // are in Latin letters, while the versioned files keep the Cyrillic name.
  expect(writes).toEqual([
    [`${MAC}Кело-1.0.0-arm64-mac.zip`, 'application/zip', undefined],
    [`${MAC}Кело-1.0.0-arm64-mac.zip.blockmap`, 'application/octet-stream', undefined],
    [`${MAC}Кело-1.0.0-arm64.dmg`, DMG, undefined],
    [`${MAC}Kelo-latest-arm64.dmg`, DMG, 'attachment; filename="Kelo-1.0.0-arm64.dmg"'],
    [`${MAC}latest-mac.yml`, 'text/yaml', undefined],
  ])
  const alias = await admin.getObject(`${MAC}Kelo-latest-arm64.dmg`)
  expect(String(alias)).toBe('the bytes of Кело-1.0.0-arm64.dmg')
})
