/*
 * Drives the indexer, the store and the embedding model together against a test host: a search by
 * meaning finds nothing before the model is fetched, and the right meetings afterwards.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { idsOf, libraryOf, project, saying } from '../../../test/support/archive/searchLibrary.ts'
import { launchModels, trustedModelHost } from '../../../test/support/modelHost/localModels.ts'
import { startVectorIndexer } from '../store/vectors/vectorIndexer.ts'

test('the indexer fetches the model, and the agent then finds meetings by meaning', async () => {
  const host = await trustedModelHost()
  const { embedder, indexerModel } = launchModels({ modelsBase: host.url })
  // The second text runs to 60,006 characters, while one embedding reads 512 * 32 = 16,384 at
  // most.
  const store = libraryOf(
    [
      saying('finance', ['Обсудим бюджет']),
      saying('monologue', [`Релиз ${'слово '.repeat(10_000)}`]),
      saying('chat', ['Привет, коллеги']),
    ],
    { embedder },
  )
  const found = async (query: string) =>
    idsOf(await store.searchForAgent({ query, project, tags: [] }))

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const indexer = startVectorIndexer({ store, model: indexerModel })
  expect(await found('деньги')).toEqual([])

  await vi.advanceTimersByTimeAsync(30_000)
  expect(indexerModel.downloadInFlight()).toBe(true)
  // Joins the run that the indexer began, so this waits for that fetch and starts no second one.
  await indexerModel.download()
  await vi.advanceTimersByTimeAsync(30_000)
  await indexer.stop()

  expect(store.pendingVectorCount()).toBe(0)
  expect(await found('деньги')).toEqual(['finance'])
  expect(await found('launch')).toEqual(['monologue'])
})
