/*
 * Exercises the model scripts against a local HTTPS host, with temporary folders in place of the
 * real one. `run` starts a script as a child process, the way npm would, while direct calls to
 * `fetchModels` let a test spy on the console. A `pins.json` written beforehand decides which
 * sizes, digests and revisions count as right. What the scripts did is then read from the files in
 * the folder, the printed lines and `host.requests`, the host's record of what it was asked.
 */
import { execFile } from 'node:child_process'
import fs from 'node:fs'
import http from 'node:http'
import net, { type Socket } from 'node:net'
import path from 'node:path'
import { promisify } from 'node:util'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { MODEL_LAYOUT, ONNX_FILE } from '../../src/main/models/layout.ts'
import { type ModelPins, readPinsFile } from '../../src/main/models/pins.ts'
import { sha256File } from '../../src/main/models/verify.ts'
import {
  generatedPins,
  writeGeneratedModels,
} from '../../test/support/generatedModels/modelsFolder.ts'
import { listenOnLoopback } from '../../test/support/listen.ts'
import {
  forge,
  launchModels,
  modelFile,
  trustedModelHost,
  withoutDigests,
} from '../../test/support/modelHost/localModels.ts'
import { tempDir } from '../../test/support/tempDir.ts'
import { testTls } from '../../test/support/tls.ts'
import { prepareLocalRun } from '../lib/localRun.ts'
import { fetchModels } from './fetch-models.ts'

// Children started by `run` inherit `process.env`, so a stub left behind would change later tests
// in both ways of running.
afterEach(() => void vi.unstubAllEnvs())

/**
 * A non-zero exit rejects the promise, so merely awaiting this asserts that the script succeeded.
 * The order of the spreads matters: `NO_PROXY` here is only a default, which a value in
 * `process.env` replaces, even an empty one. The proxy test depends on that.
 */
function run(script: string, ...args: string[]) {
  const env = { NO_PROXY: '127.0.0.1', ...process.env, ...testTls().env }
  const file = path.join(import.meta.dirname, script)
  return promisify(execFile)(process.execPath, [file, ...args], { env })
}

/**
 * Holds pins but no models, so a fetch finds every file missing and judges downloads by these
 * pins, not by the built-in ones.
 */
function folderPinnedTo(pins: ModelPins): string {
  const folder = tempDir()
  fs.writeFileSync(path.join(folder, 'pins.json'), JSON.stringify(pins))
  return folder
}

test('fills a folder that Kelo can use, pins what it saw, and then fetches only what broke', async () => {
  const host = await trustedModelHost()
  // Neither a redirect to another origin nor a download cut short may fail the run.
  host.setFault(ONNX_FILE, { kind: 'redirect', to: 'other-origin' }, 1)
  host.setFault('tokens.txt', { kind: 'cut' }, 1)
  const folder = folderPinnedTo(withoutDigests('diar', 'embedding'))

  const { stdout } = await run('fetch-models.ts', '--from', host.url, '--into', folder)
  // The bar is 24 cells wide, so 24 full blocks mean that the bytes done reached the total.
  expect(stdout).toContain('█'.repeat(24))
  // Two models began without digests; equality shows that the run measured their files and wrote
  // the results back.
  expect(readPinsFile(path.join(folder, 'pins.json'))).toEqual(generatedPins())
  const downloads = host.requests.filter(({ method }) => method === 'GET')
  // A branch name may serve only to ask for the revision. Downloads must name the revision itself,
  // or files of one model could come from different commits.
  expect(downloads.filter(({ url }) => url.includes('/main/'))).toEqual([])

  const { manager, indexerModel } = launchModels({ overrideDir: folder })
  expect([manager.getStatus().state, indexerModel.isUsable()]).toEqual(['ready', true])

  // Without `recheck`, models that an earlier run found sound are skipped altogether, so not even
  // a HEAD request goes out.
  host.requests.length = 0
  expect(await fetchModels({ from: host.url, into: folder })).toBe(true)
  expect(host.requests).toEqual([])

  // The command line does set `recheck`, which hashes everything again and so finds the altered
  // file. The HEAD request names the first file in the model's pins, whichever file is missing;
  // the two other models are intact and cause no request.
  forge(modelFile(folder, 'asr', 'tokens.txt'))
  await run('fetch-models.ts', '--from', host.url, '--into', folder)
  expect(host.requests.map(({ method, file }) => `${method} ${file}`)).toEqual([
    'HEAD encoder.int8.onnx',
    'GET tokens.txt',
  ])
})

// The second row also clears the digest, so that the byte count alone has to refuse the file.
test.each([
  ['digest', { sha256: '0'.repeat(64) }, 'Checksum mismatch'],
  ['size', { bytes: 1, sha256: null }, 'bytes, not 1'],
])('keeps no file of another %s, and fetches the other models', async (_, change, reason) => {
  const host = await trustedModelHost()
  const warn = vi.spyOn(console, 'warn')
  const pins = generatedPins()
  Object.assign(pins.asr.files['encoder.int8.onnx'] ?? {}, change)
  const folder = folderPinnedTo(pins)

  expect(await fetchModels({ from: host.url, into: folder })).toBe(false)
  // One warning in all: the failure of one model is reported with its repository and does not stop
  // the loop over the others.
  expect(warn.mock.calls).toEqual([[expect.stringMatching(`${MODEL_LAYOUT.asr.repo}.*${reason}`)]])
  // The folder itself exists, because it is made before the download. The refused file is the
  // first of its model, and its failure ends the copying of that model.
  expect(fs.readdirSync(modelFile(folder, 'asr', ''))).toEqual([])
  expect(fs.existsSync(modelFile(folder, 'diar', 'step_int8.onnx'))).toBe(true)
  expect(fs.existsSync(modelFile(folder, 'embedding', ONNX_FILE))).toBe(true)
})

test('of two runs at once, the later waits and fetches nothing again', async () => {
  const host = await trustedModelHost()
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const folder = folderPinnedTo(withoutDigests('diar'))

  const fetchAll = () => fetchModels({ from: host.url, into: folder })
  // Both calls share this process, yet the lock on the folder still makes them take turns.
  expect(await Promise.all([fetchAll(), fetchAll()])).toEqual([true, true])

  // The waiting run tries again every second but says so only the first time.
  expect(log.mock.calls).toEqual([[expect.stringContaining('another run')]])
  const downloads = host.requests.filter(({ method }) => method === 'GET').map(({ url }) => url)
  expect(downloads).toEqual([...new Set(downloads)])
})

test('reaches the publishers through a proxy', async () => {
  const host = await trustedModelHost()
  const targets: string[] = []
  const proxy = http.createServer().on('connect', (request, client: Socket) => {
    targets.push(`${request.url}`)
    // Every tunnel ends at the local host, whatever name was asked for, which lets an invented
    // host name work below.
    const server = net.connect(Number(new URL(host.url).port), '127.0.0.1', () => {
      client.write('HTTP/1.1 200 OK\r\n\r\n')
      server.pipe(client).pipe(server)
    })
  })
  onTestFinished(() => void proxy.close())
  vi.stubEnv('HTTPS_PROXY', `http://127.0.0.1:${await listenOnLoopback(proxy)}`)
  // Overrides the default in `run`, which would otherwise exempt the loopback address.
  vi.stubEnv('NO_PROXY', '')
  const folder = folderPinnedTo(generatedPins())

  // A name that only the proxy knows.
  await run('fetch-models.ts', '--from', 'https://models.example.com', '--into', folder)
  expect(new Set(targets)).toEqual(new Set(['models.example.com:443']))
  expect(fs.existsSync(modelFile(folder, 'embedding', ONNX_FILE))).toBe(true)
})

test('asks nothing of the network for models that somebody put into the folder', async () => {
  const host = await trustedModelHost()
  const folder = writeGeneratedModels(tempDir())
  // A model without digests still counts as unfinished. As none of its files is missing, it is
  // measured on the disk and its publisher is not asked.
  fs.writeFileSync(path.join(folder, 'pins.json'), JSON.stringify(withoutDigests('diar')))

  expect(await fetchModels({ from: host.url, into: folder })).toBe(true)
  expect(host.requests).toEqual([])
})

test('a start says which folder of your own lacks models, and how to fill it', async () => {
  const folder = writeGeneratedModels(tempDir())
  // Given relative to the working directory, the folder must come back as an absolute path.
  vi.stubEnv('KELO_MODELS_DIR', path.relative('', folder))
  const warn = vi.spyOn(console, 'warn')
  expect(await prepareLocalRun()).toEqual({ KELO_MODELS_DIR: folder })
  expect(warn).not.toHaveBeenCalled()

  fs.rmSync(modelFile(folder, 'embedding', ONNX_FILE))
  await prepareLocalRun()
  expect(warn.mock.calls.join()).toContain(`npm run models -- --into "${folder}"`)

  // Unreadable pins take the folder out of use; they are not quietly replaced by the built-in
  // ones.
  fs.writeFileSync(path.join(folder, 'pins.json'), '')
  expect(await prepareLocalRun()).toEqual({ KELO_MODELS_DIR: '' })
  expect(warn.mock.lastCall?.join()).toContain('pins.json cannot be read. Delete it')
})

test('offline, says why in one line, without a retry', async () => {
  const host = await trustedModelHost()
  await host.close()
  const warn = vi.spyOn(console, 'warn')
  const folder = tempDir()

  expect(await fetchModels({ from: host.url, into: folder })).toBe(false)
  // All three models fail for the same reason, and `fetchModels` prints equal messages once.
  expect(warn.mock.calls).toEqual([[expect.stringContaining(`${host.url} cannot be reached`)]])
  // Only the lock, by which two runs take turns, stays.
  expect(fs.readdirSync(folder).filter((name) => !name.startsWith('lock'))).toEqual([])
})

// Covers the three cases of a revision: asr keeps its own because its content is unchanged, diar
// loses its own because one file differs, and embedding takes the one given on the command line.
test('writes the pins of a folder, with a revision only where one is known or given', async () => {
  const folder = writeGeneratedModels(tempDir())
  const changed = modelFile(folder, 'diar', 'embed.onnx')
  forge(changed)
  const out = path.join(tempDir(), 'pins.json')
  await run('write-pins.ts', folder, '--out', out, '--embedding', 'e'.repeat(40))

  const expected = generatedPins()
  expected.embedding.revision = 'e'.repeat(40)
  expected.diar.revision = null
  // Only the digest is replaced, so the forged file must have kept its size.
  Object.assign(expected.diar.files['embed.onnx'] ?? {}, { sha256: await sha256File(changed) })
  expect(readPinsFile(out)).toEqual(expected)
})
