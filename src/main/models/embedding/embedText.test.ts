import { expect, test, vi } from 'vitest'
import { generatedModelsDir } from '../../../../test/support/generatedModels/modelsFolder.ts'
import { createTextEmbedder } from './embedText.ts'

const dot = (a: Float32Array, b: Float32Array) =>
  a.reduce((sum, value, index) => sum + value * (b[index] ?? 0), 0)

test('pools the tokens into a unit vector, and cuts a text that the model could not take', async () => {
  const { configureEmbedding, embedQuery, embedPassage } = createTextEmbedder()
  configureEmbedding(generatedModelsDir())
  const question = await embedQuery('Где деньги?')
  const similarity = async (text: string) => dot(question, await embedPassage(text))

  expect(dot(question, question)).toBeCloseTo(1)
  expect(await similarity('Обсудим бюджет')).toBeCloseTo(1)
  expect(await similarity('The budget of the release')).toBeCloseTo(Math.SQRT1_2)
  expect(await similarity('')).toBeCloseTo(0)
  expect(await similarity(`бюджет ${'слово '.repeat(10_000)} релиз`)).toBeCloseTo(1)
})

test('loads once for each root, and keeps no failed load', async () => {
  const load = vi.fn(async (_root: string) => async () => new Float32Array(384))
  const { configureEmbedding, embedQuery, embedPassage } = createTextEmbedder(load)
  await expect(embedQuery('a')).rejects.toThrow('configureEmbedding(modelsRoot) was not called')

  configureEmbedding('first')
  load.mockRejectedValueOnce(new Error('unreadable'))
  await expect(embedQuery('a')).rejects.toThrow('unreadable')
  await Promise.all([embedQuery('a'), embedPassage('b')])
  for (const root of ['first', 'second']) {
    configureEmbedding(root)
    await embedQuery('a')
  }
  expect(load.mock.calls.flat()).toEqual(['first', 'first', 'second'])
})

test('refuses a vector of another length', async () => {
  const embedder = createTextEmbedder(async () => async () => new Float32Array(7))
  embedder.configureEmbedding('root')
  await expect(embedder.embedPassage('a')).rejects.toThrow('embedText: expected 384 dims, got 7')
})
