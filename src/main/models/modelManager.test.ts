/*
 * Checks the model manager through whole runs: first downloads, cancels, the sweep at start, files
 * without digests and the embedding phase. Tests launch it on a folder of generated models,
 * against a test host, or both, and then compare the returned status with the statuses pushed, the
 * requests received and the files on disk. A forged file keeps its size, so only hashing can tell
 * it from a genuine one. Faults set on the host decide where a run stops or hangs.
 */
import fs from 'node:fs'
import path from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { writeGeneratedModels } from '../../../test/support/generatedModels/modelsFolder.ts'
import {
  forge,
  launchModels,
  modelFile,
  partFiles,
  trustedModelHost,
  withoutDigests,
} from '../../../test/support/modelHost/localModels.ts'
import type { HostFault, ModelHost } from '../../../test/support/modelHost/modelHost.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { MODEL_LAYOUT, MODEL_NAMES, type ModelName, modelPaths, ONNX_FILE } from './layout.ts'

const ABSENT = { state: 'absent', progress: 0 }
const READY = { state: 'ready', progress: 100 }
const ALL_READY = { ...READY, embedding: READY }
const OFFLINE = { state: 'error', progress: 0, message: 'Нет соединения с интернетом' }
const FAILED = { state: 'error', progress: 0, message: 'Не удалось скачать. Попробуйте снова' }
const ENCODER = 'encoder.int8.onnx'

/**
 * Kept in order of arrival with repeats, so the list shows retries as well as the sequence.
 */
const requested = (host: ModelHost) => host.requests.map(({ file }) => file)
const marked = (root: string) =>
  MODEL_NAMES.filter((model) => fs.existsSync(path.join(root, MODEL_LAYOUT[model].marker)))
const untilRequested = (host: ModelHost, file: string) =>
  vi.waitUntil(() => requested(host).includes(file), { timeout: 30_000, interval: 5 })

/**
 * Without 'diar' the speech model still stands, which lets the manager complete the install by
 * itself. Without 'embedding' the required models already count as ready.
 */
function installWithout(model: ModelName): string {
  const root = writeGeneratedModels(tempDir())
  fs.rmSync(path.join(root, MODEL_LAYOUT[model].dir), { recursive: true })
  return root
}

/** Holds the clock, and lets each pause before a retry pass as soon as it begins. */
function skipRetryPauses() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // The jump is put off to a microtask, so that code which warns first and sets its timer right
  // after has that timer in place when the clock moves.
  vi.spyOn(console, 'warn').mockImplementation(() => queueMicrotask(vi.advanceTimersToNextTimer))
}

describe('a first download', () => {
  test('waits to be asked, is ready before the embedding phase, and is hashed once', async () => {
    const host = await trustedModelHost()
    host.setFault(ENCODER, { kind: 'slow', pauseMs: 1 })
    const { manager, modelsDir, pushes, sink } = launchModels({ modelsBase: host.url })
    await manager.startedUp
    // The speech model is missing, so the start-up check leaves the folder alone. The status has
    // no `embedding` key, as that phase has not run and its files are not there.
    expect([manager.getStatus(), manager.resolvePaths(), pushes]).toEqual([ABSENT, null, []])

    const download = manager.startDownload(sink)
    // The first call sets "downloading" before its first await, so this one finds a download
    // running and returns the present status without waiting for the end.
    expect(await manager.startDownload(sink)).toEqual({ state: 'downloading', progress: 0 })
    expect(await download).toEqual(ALL_READY)

    const figures = pushes.filter(({ state }) => state === 'downloading').map((s) => s.progress)
    // A set drops repeats and the sort is ascending, so equality means that each figure is higher
    // than the one before.
    expect(figures).toEqual([...new Set(figures)].sort((a, b) => a - b))
    expect(figures.length).toBeGreaterThan(3)
    // 100 is kept for "ready": with everything received the figure is min(99, 100) = 99.
    expect(figures.at(-1)).toBe(99)
    // During the embedding phase the outer state is "ready", so `figures` covers the required
    // phase alone and its length is the index of the first push after it.
    expect(pushes.slice(figures.length, figures.length + 2)).toEqual([
      READY,
      { ...READY, embedding: { state: 'downloading', progress: 0 } },
    ])
    expect(requested(host)).toEqual(MODEL_NAMES.flatMap((model) => MODEL_LAYOUT[model].files))
    expect(manager.resolvePaths()).toEqual(modelPaths(modelsDir))
    expect(marked(modelsDir)).toEqual(MODEL_NAMES)

    // Only hashing could notice these.
    forge(modelFile(modelsDir, 'asr', ENCODER))
    forge(modelFile(modelsDir, 'diar', 'embed.onnx'))
    forge(modelFile(modelsDir, 'embedding', ONNX_FILE))
    // The markers from the first launch are still there, so the sweep at start does not hash again
    // and the forged files pass by their size.
    const next = launchModels({ modelsDir }).manager
    await next.startedUp
    expect(await next.startDownload()).toEqual(ALL_READY)
  })

  // A row holds the fault, the final status, the reason given to `onFailure` and the number of
  // requests for the faulty file. Broken connections get three tries; a bad status, a redirect or
  // wrong content gets one.
  test.each<[HostFault, object, string, number]>([
    [{ kind: 'status', status: 503 }, FAILED, 'other', 1],
    [{ kind: 'redirect', to: 'other-origin' }, FAILED, 'other', 1],
    [{ kind: 'wrong-bytes' }, FAILED, 'checksum', 1],
    [{ kind: 'endless' }, FAILED, 'checksum', 1],
    [{ kind: 'hang-up' }, OFFLINE, 'network', 3],
    [{ kind: 'cut' }, OFFLINE, 'network', 3],
  ])('reports %o, and later fetches only what is missing', async (fault, status, reason, tries) => {
    const host = await trustedModelHost()
    skipRetryPauses()
    host.setFault('decoder.int8.onnx', fault)
    const { manager, modelsDir, failures } = launchModels({ modelsBase: host.url })

    expect(await manager.startDownload()).toEqual(status)
    expect(failures).toEqual([reason])
    // The encoder comes first and arrives whole. The run ends at the decoder, so no later file is
    // requested.
    expect(requested(host)).toEqual([ENCODER, ...Array(tries).fill('decoder.int8.onnx')])
    expect(partFiles(modelsDir)).toEqual([])

    host.setFault('decoder.int8.onnx', null)
    expect(await manager.startDownload()).toEqual(ALL_READY)
    // The last request for the encoder is also the first request of all, so the second download
    // kept the file.
    expect(requested(host).lastIndexOf(ENCODER)).toBe(0)
  })
})

describe('a cancel', () => {
  test('ends absent, tells the sink of the download, and is no failure', async () => {
    const host = await trustedModelHost()
    host.setFault(ENCODER, { kind: 'stall' })
    const { manager, modelsDir, pushes, failures, sink } = launchModels({ modelsBase: host.url })
    const download = manager.startDownload(sink)
    // Cancelling only after the host has seen the request puts the cancel in the middle of a
    // transfer.
    await untilRequested(host, ENCODER)

    expect(manager.cancelDownload()).toEqual(ABSENT)
    expect(await download).toEqual(ABSENT)
    // The cancel was given no sink, so this last push comes from the run itself as it settles.
    expect([pushes.at(-1), failures, partFiles(modelsDir)]).toEqual([ABSENT, [], []])
  })

  test('followed at once by a start lets the old run settle in silence, and ends ready', async () => {
    const host = await trustedModelHost()
    host.setFault(ENCODER, { kind: 'stall' }, 1)
    const { manager, pushes, sink } = launchModels({ modelsBase: host.url })
    const oldSink = vi.fn()
    const first = manager.startDownload(oldSink)
    await untilRequested(host, ENCODER)

    // Forgets the pushes from before the cancel, so the final check covers only what the old run
    // does afterwards.
    oldSink.mockClear()
    manager.cancelDownload()
    // The new run replaces `requiredRun` at once, though its work waits for the old one. When the
    // old run settles it finds another signal there and returns without touching the status.
    const second = manager.startDownload(sink)
    expect(pushes).toEqual([{ state: 'downloading', progress: 0 }])

    await first
    expect(await second).toEqual(ALL_READY)
    expect(oldSink).not.toHaveBeenCalled()
  })

  test('during the pause before a retry holds the new run back until the pause is over', async () => {
    const host = await trustedModelHost()
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    // The first warning marks the start of the pause, and `resolve` itself serves as the mock.
    const paused = new Promise((resolve) => vi.spyOn(console, 'warn').mockImplementation(resolve))
    host.setFault(ENCODER, { kind: 'cut' }, 1)
    const { manager } = launchModels({ modelsBase: host.url })
    void manager.startDownload()
    await paused

    // Watched only from here on, so a call is a sign that the new run has begun to work.
    const mkdir = vi.spyOn(fs.promises, 'mkdir')
    manager.cancelDownload()
    const second = manager.startDownload()
    // The pause lasts 1,000 ms and a cancel does not shorten it. At 999 the old run has not
    // settled, and one millisecond more releases the new one.
    await vi.advanceTimersByTimeAsync(999)
    expect(mkdir).not.toHaveBeenCalled()

    await vi.advanceTimersByTimeAsync(1)
    expect(await second).toEqual(ALL_READY)
    expect(mkdir).toHaveBeenCalled()
  })
})

describe('at start', () => {
  test('a forged file is removed, and fetched again as an update', async () => {
    const host = await trustedModelHost()
    const modelsDir = writeGeneratedModels(tempDir())
    forge(modelFile(modelsDir, 'diar', 'embed.onnx'))
    // The record of a clean look at other files.
    fs.writeFileSync(path.join(modelsDir, MODEL_LAYOUT.diar.marker), '0'.repeat(64))
    const { manager, pushes } = launchModels({ modelsDir, modelsBase: host.url })
    // Read before the sweep has finished, when the forged file still counts by its size.
    expect(manager.getStatus()).toEqual(ALL_READY)

    await manager.startedUp
    // The removal itself is not pushed, because the speech model is whole and the download that
    // follows tells the same sink. That whole speech model is also why `updating` is set.
    expect(pushes[0]).toMatchObject({ state: 'downloading', progress: 0, updating: true })
    expect(pushes.at(-1)).toEqual(ALL_READY)
    expect(requested(host)).toEqual(['embed.onnx'])
  })

  test('a forged speech model is removed, and fetched again only on request', async () => {
    const modelsDir = writeGeneratedModels(tempDir())
    forge(modelFile(modelsDir, 'asr', 'tokens.txt'))
    const { manager, pushes } = launchModels({ modelsDir })
    await manager.startedUp

    expect(manager.resolvePaths()).toBeNull()
    // Without the speech model the manager reports the loss and starts nothing, hence a single
    // push.
    expect(pushes).toMatchObject([{ state: 'absent' }])
    // The sweep at start covers the two required models only, so the embedding model has no marker
    // either.
    expect(marked(modelsDir)).toEqual(['diar'])
  })

  test('a model that was damaged after it was verified is offered again once a worker fails', async () => {
    const { manager, modelsDir, pushes } = launchModels({
      modelsDir: writeGeneratedModels(tempDir()),
    })
    await manager.startedUp
    expect(marked(modelsDir)).toContain('asr')
    forge(modelFile(modelsDir, 'asr', 'tokens.txt'))
    // The marker still vouches for the files, so a sweep that honours it would see nothing.
    // `recheck` uses `verifyAndRepairRoot`, which hashes them again.
    manager.recheck()
    // `recheck` returns nothing to await, so the result is polled for.
    await vi.waitFor(() => expect(pushes).toMatchObject([{ state: 'absent', lost: true }]))
  })

  test('a model that goes later is missed by the next look, and found again when it is back', async () => {
    const { manager, modelsDir, pushes } = launchModels({
      modelsDir: writeGeneratedModels(tempDir()),
    })
    await manager.startedUp
    const away = `${modelsDir}-away`
    fs.renameSync(modelsDir, away)
    // This read is what notices the loss: `resolvePaths` goes through `getStatus`, which compares
    // the folder with the last known state.
    expect(manager.resolvePaths()).toBeNull()
    // As Record does, without a network.
    expect(await manager.startDownload()).toMatchObject({ state: 'error' })
    // The failed download may have made the folder anew, and the rename needs its place free.
    fs.rmSync(modelsDir, { recursive: true, force: true })
    fs.renameSync(away, modelsDir)
    expect(manager.resolvePaths()).toEqual(modelPaths(modelsDir))
    // The failed download had no sink, so its statuses are not among the pushes.
    expect(pushes).toMatchObject([{ state: 'absent', lost: true }, { state: 'ready' }])
  })

  test('a download that the user cancelled is not taken up in the background', async () => {
    const host = await trustedModelHost()
    const models = launchModels({ modelsDir: installWithout('diar'), modelsBase: host.url })
    const download = models.manager.startDownload()
    // The cancel comes in the same turn as the start, so the queued work begins with an aborted
    // signal and the host sees no request. It also blocks the background completion that would
    // follow the start-up check.
    models.manager.cancelDownload()
    await Promise.all([download, models.manager.startedUp])

    expect([models.pushes, host.requests]).toEqual([[], []])
  })

  test('the override folder is read only while it holds every required file', async () => {
    const overrideDir = writeGeneratedModels(tempDir())
    const modelsDir = writeGeneratedModels(tempDir())
    const { manager } = launchModels({ modelsDir, overrideDir })
    await manager.startedUp
    expect(manager.resolvePaths()).toEqual(modelPaths(overrideDir))

    // One byte is the wrong size, so the override folder is no longer complete and the search
    // moves on to `modelsDir`.
    fs.truncateSync(modelFile(overrideDir, 'diar', 'embed.onnx'), 1)
    expect(manager.resolvePaths()).toEqual(modelPaths(modelsDir))
  })
})

describe('files without a digest', () => {
  test('count by their size, stay whatever they hold, and get no marker', async () => {
    const modelsDir = writeGeneratedModels(tempDir())
    forge(modelFile(modelsDir, 'diar', 'embed.onnx'))
    forge(modelFile(modelsDir, 'embedding', ONNX_FILE))
    const pins = withoutDigests('diar', 'embedding')
    const { manager, indexerModel } = launchModels({ modelsDir, pins })
    await manager.startedUp

    // When every digest is null there is nothing to hash, and complete sizes are enough.
    expect(indexerModel.isUsable()).toBe(true)
    expect(await manager.startDownload()).toEqual(ALL_READY)
    expect(marked(modelsDir)).toEqual(['asr'])
  })

  test('fail a download before any request or write', async () => {
    const host = await trustedModelHost()
    const models = launchModels({ modelsBase: host.url, pins: withoutDigests('diar') })

    expect(await models.manager.startDownload()).toEqual(FAILED)
    expect(models.failures).toEqual(['other'])
    // One unpinned model stops the whole run, although the speech model, which comes first, is
    // pinned.
    expect([host.requests, fs.readdirSync(models.modelsDir)]).toEqual([[], []])
  })
})

describe('the embedding phase', () => {
  // The required models are whole, so the status is ready from the start and the manager fetches
  // nothing by itself.
  async function launchWithoutEmbedding() {
    const host = await trustedModelHost()
    const models = launchModels({ modelsDir: installWithout('embedding'), modelsBase: host.url })
    await models.manager.startedUp
    return { host, ...models }
  }

  test('fails after one try without moving the status off ready, and can be retried', async () => {
    const { host, manager, failures } = await launchWithoutEmbedding()
    host.setFault(ONNX_FILE, { kind: 'cut' }, 1)

    expect(await manager.startDownload()).toEqual({ ...READY, embedding: OFFLINE })
    // `onFailure` hears of the required phase only; an embedding failure shows in the status
    // alone.
    expect(failures).toEqual([])
    expect(await manager.retryEmbeddingDownload()).toEqual(ALL_READY)
    // The weights come last, so the first run keeps four files and the retry asks for one: 5 + 1 =
    // 6 requests.
    expect(requested(host)).toEqual([...MODEL_LAYOUT.embedding.files, ONNX_FILE])
  })

  test('ends ready when it is cancelled and at once retried', async () => {
    const { host, manager, indexerModel, pushes, sink } = await launchWithoutEmbedding()
    host.setFault(ONNX_FILE, { kind: 'stall' }, 1)
    void manager.retryEmbeddingDownload(sink)
    await untilRequested(host, ONNX_FILE)

    expect(manager.cancelDownload()).toEqual({ ...READY, embedding: ABSENT })
    // The cancelled run may still be settling. Its aborted signal keeps the retry from joining it,
    // so a new run is queued behind it.
    expect(await manager.retryEmbeddingDownload(sink)).toEqual(ALL_READY)
    expect(pushes.map(({ embedding }) => embedding?.state)).not.toContain('error')
    // A settled run clears the in-flight entry only if it is its own, so the entry goes when the
    // newest run ends.
    expect(indexerModel.downloadInFlight()).toBe(false)
  })

  test("joins the indexer's download, which a cancel silences but does not stop", async () => {
    const { host, manager, indexerModel, pushes, sink } = await launchWithoutEmbedding()
    const background = indexerModel.download()
    // The indexer's run carries no signal, so the manager gets the same promise, and a later abort
    // cannot reach the transfer.
    const joined = manager.retryEmbeddingDownload(sink)
    expect(indexerModel.downloadInFlight()).toBe(true)
    manager.cancelDownload(sink)
    await Promise.all([background, joined])

    // No "ready" is pushed at the end, because the manager's own signal is aborted by the time the
    // shared run resolves.
    expect(pushes.map(({ embedding }) => embedding?.state)).toEqual(['downloading', 'absent'])
    expect(requested(host)).toEqual(MODEL_LAYOUT.embedding.files)
    // The stored embedding state is still "absent", but complete files on disk turn it into ready
    // on each read.
    expect(manager.getStatus()).toEqual(ALL_READY)
  })

  test.each([
    ['a genuine model in the override folder is verified where it lies', false, []],
    [
      'a forged model in the override folder gives way to a download',
      true,
      MODEL_LAYOUT.embedding.files,
    ],
  ])('%s', async (_, forged, requests) => {
    const host = await trustedModelHost()
    const overrideDir = writeGeneratedModels(tempDir())
    if (forged) forge(modelFile(overrideDir, 'embedding', ONNX_FILE))
    const { manager, indexerModel } = launchModels({ overrideDir, modelsBase: host.url })
    await manager.startedUp
    // The sizes are right, but the sweep at start passes over the embedding model, so its digests
    // are still unchecked.
    expect(indexerModel.isUsable()).toBe(false)

    // For the genuine model, hashing the override folder is enough. For the forged one the sweep
    // removes the weights, the root falls back to `modelsDir`, and all five files are fetched
    // there.
    await indexerModel.download()
    expect(indexerModel.isUsable()).toBe(true)
    expect(requested(host)).toEqual(requests)
  })
})
