/*
 * Drives the background loop on a fake clock and counts what it asks of a fake store and model.
 * Both fakes read one `state` object that a test may change between steps, and the next tick sees
 * the change. A batch really lowers `pending`, so the count that is left shows which ticks have
 * run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startVectorIndexer } from './vectorIndexer.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

afterEach(() => {
  vi.useRealTimers()
})

/**
 * The async form also lets promises settle between timers. That matters because a tick arms the
 * next one only after its batch has resolved.
 */
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

function start(overrides = {}) {
  const state = { pending: 100, enabled: true, usable: true, downloading: false, ...overrides }
  const store = {
    vectorSearchEnabled: () => state.enabled,
    pendingVectorCount: vi.fn(() => state.pending),
    indexPendingVectors: vi.fn(async (limit: number) => {
      const handled = Math.min(limit, state.pending)
      state.pending -= handled
      return handled
    }),
  }
  const model = {
    configure: vi.fn(),
    isUsable: () => state.usable,
    downloadInFlight: () => state.downloading,
    download: vi.fn(() => Promise.reject(new Error('offline'))),
  }
  return { state, store, model, indexer: startVectorIndexer({ store, model }) }
}

test('waits out the start, works in quick batches and then idles', async () => {
  const { state, store, model } = start()
  expect(model.configure).toHaveBeenCalledOnce()
  await pass(29)
  expect(state.pending).toBe(100)
  await pass(1)
  expect(state.pending).toBe(36)
  await pass(0.25)
  expect(state.pending).toBe(0)
  await pass(30)
  // Ticks fall at 30, 30.25 and 30.5 seconds. The last finds nothing, so the next is due at 60.5,
  // just after this wait ends. `configure` ran once at the start and once for each of the two
  // batches.
  expect(store.pendingVectorCount).toHaveBeenCalledTimes(3)
  expect(model.configure).toHaveBeenCalledTimes(3)
})

test('backs off after a batch that fails or writes nothing, and goes on', async () => {
  const { state, store } = start()
  store.indexPendingVectors.mockRejectedValueOnce(new Error('disk')).mockResolvedValueOnce(0)
  // The two scripted failures fall at 30 and 60 seconds; the batches at 90 and 90.25 then handle
  // 64 and 36.
  await pass(89)
  expect(store.indexPendingVectors).toHaveBeenCalledTimes(2)
  await pass(2)
  expect(state.pending).toBe(0)
})

test('downloads the model three times at most, only when needed, and again after a reset', async () => {
  const { state, store, model, indexer } = start({ usable: false, pending: 0 })
  await pass(90)
  Object.assign(state, { pending: 1, downloading: true })
  await pass(90)
  expect(model.download).not.toHaveBeenCalled()

  state.downloading = false
  // Twenty idle ticks pass, and the limit stops the downloads after the third.
  await pass(600)
  expect(model.download).toHaveBeenCalledTimes(3)
  indexer.resetEmbeddingDownloadAttempts()
  await pass(600)
  expect(model.download).toHaveBeenCalledTimes(6)
  expect(store.indexPendingVectors).not.toHaveBeenCalled()
})

test('stops only once the running batch has ended, and leaves no timer', async () => {
  const { store, indexer } = start()
  // Held open so that `stop` meets a running batch. Its result of 1 would otherwise arm a quick
  // tick, which a stopped loop must not do.
  const batch = Promise.withResolvers<number>()
  store.indexPendingVectors.mockReturnValueOnce(batch.promise)
  await pass(30)

  const onStopped = vi.fn()
  const stopping = indexer.stop().then(onStopped)
  await pass(60)
  expect(onStopped).not.toHaveBeenCalled()
  batch.resolve(1)
  await stopping
  expect(vi.getTimerCount()).toBe(0)
})

test('does nothing without the vector table', async () => {
  const { model, indexer } = start({ enabled: false })
  expect(vi.getTimerCount()).toBe(0)
  expect(model.configure).not.toHaveBeenCalled()
  await indexer.stop()
})
