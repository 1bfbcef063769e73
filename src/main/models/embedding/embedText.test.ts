import { expect, onTestFinished, test, vi } from 'vitest'
import { generatedModelsDir } from '../../../../test/support/generatedModels/modelsFolder.ts'
import { createSourceWorkers } from '../../../../test/support/shell/sourceWorkers.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { createTextEmbedder } from './embedText.ts'

const dot = (a: Float32Array, b: Float32Array) =>
  a.reduce((sum, value, index) => sum + value * (b[index] ?? 0), 0)

test('pools the tokens into a unit vector, and cuts a text that the model could not take', async () => {
  const { configureEmbedding, embedQuery, embedPassage } = createTextEmbedder(createSourceWorkers())
  configureEmbedding(generatedModelsDir())
  const question = await embedQuery('Где деньги?')
  const similarity = async (text: string) => dot(question, await embedPassage(text))

  expect(dot(question, question)).toBeCloseTo(1)
  expect(await similarity('Обсудим бюджет')).toBeCloseTo(1)
  expect(await similarity('The budget of the release')).toBeCloseTo(Math.SQRT1_2)
  expect(await similarity('')).toBeCloseTo(0)
  expect(await similarity(`бюджет ${'слово '.repeat(10_000)} релиз`)).toBeCloseTo(1)
})

test('loads once for each root, and lives through a failed load and a crash', async () => {
  const workers = createSourceWorkers()
  const { configureEmbedding, embedQuery, embedPassage } = createTextEmbedder(workers)
  await expect(embedQuery('a')).rejects.toThrow('configureEmbedding(modelsRoot) was not called')

  configureEmbedding(tempDir())
  await expect(embedQuery('a')).rejects.toThrow('ENOENT')
  configureEmbedding(generatedModelsDir())
  await Promise.all([embedQuery('a'), embedPassage('b')])
  configureEmbedding(generatedModelsDir())
  await embedQuery('a')
  expect(workers.started).toHaveLength(2)

  workers.started[1]?.kill()
  await workers.started[1]?.exited
  await embedQuery('a')
  expect(workers.started).toHaveLength(3)
})

test('gives up on a worker that hangs, and starts another for the next text', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const hanging = { post: vi.fn(), onMessage: vi.fn(), onExit: vi.fn(), kill: vi.fn() }
  const workers = { start: vi.fn(() => hanging) }
  const { configureEmbedding, embedQuery } = createTextEmbedder(workers)
  configureEmbedding('models')

  const question = expect(embedQuery('a')).rejects.toThrow('cancelled')
  await vi.advanceTimersByTimeAsync(20_000)
  await question
  expect(hanging.kill).toHaveBeenCalledOnce()
  void embedQuery('b').catch(() => {})
  expect(workers.start).toHaveBeenCalledTimes(2)
})
