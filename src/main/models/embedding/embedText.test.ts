/*
 * Checks the embedder at two levels. The first two tests run real workers on generated models, to
 * see the vectors and how often a worker starts. The other two pass in a fake worker and a fake
 * clock, so that minutes go by at once; where an answer is needed, the test takes the job from
 * `post` and replies through the callback given to `onMessage`.
 */
import { EMBEDDING_DIM } from '@kelo/shared-types'
import { expect, onTestFinished, test, vi } from 'vitest'
import { generatedModelsDir } from '../../../../test/support/generatedModels/modelsFolder.ts'
import { createSourceWorkers } from '../../../../test/support/shell/sourceWorkers.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { createTextEmbedder } from './embedText.ts'

/**
 * For unit vectors this is the cosine of the angle between them.
 */
const dot = (a: Float32Array, b: Float32Array) =>
  a.reduce((sum, value, index) => sum + value * (b[index] ?? 0), 0)

test('pools the tokens into a unit vector, and cuts a text that the model could not take', async () => {
  const { configureEmbedding, embedQuery, embedPassage } = createTextEmbedder(createSourceWorkers())
  configureEmbedding(generatedModelsDir())
  // A passage waits for the model as long as it takes.
  await embedPassage('')
  const question = await embedQuery('Где деньги?')
  const similarity = async (text: string) => dot(question, await embedPassage(text))

  expect(dot(question, question)).toBeCloseTo(1)
  expect(await similarity('Обсудим бюджет')).toBeCloseTo(1)
  // The cosine of 45°, as between (1, 0) and (0.707, 0.707).
  expect(await similarity('The budget of the release')).toBeCloseTo(Math.SQRT1_2)
  expect(await similarity('')).toBeCloseTo(0)
  // A result of 1 means that the last word has no share in the vector, as it lies beyond the cut.
  expect(await similarity(`бюджет ${'слово '.repeat(10_000)} релиз`)).toBeCloseTo(1)
})

test('loads once for each root, and lives through a failed load and a crash', async () => {
  const workers = createSourceWorkers()
  const { configureEmbedding, embedPassage } = createTextEmbedder(workers)
  await expect(embedPassage('a')).rejects.toThrow('configureEmbedding(modelsRoot) was not called')

  configureEmbedding(tempDir())
  await expect(embedPassage('a')).rejects.toThrow('ENOENT')
  configureEmbedding(generatedModelsDir())
  await Promise.all([embedPassage('a'), embedPassage('b')])
  configureEmbedding(generatedModelsDir())
  await embedPassage('a')
  // One worker for the empty folder and one for the generated models. Two texts at once share it,
  // and naming the same root again keeps it.
  expect(workers.started).toHaveLength(2)

  workers.started[1]?.kill()
  await workers.started[1]?.exited
  await embedPassage('a')
  expect(workers.started).toHaveLength(3)
})

test('a question waits three seconds for a model that loads, the next not at all, and loading goes on', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const worker = { post: vi.fn(), onMessage: vi.fn(), onExit: vi.fn(), kill: vi.fn() }
  const { configureEmbedding, embedQuery } = createTextEmbedder({ start: () => worker })
  configureEmbedding('models')

  for (const wait of [3000, 0]) {
    // The expectation is attached before the clock moves, or the rejection would arrive with
    // nobody to handle it.
    const question = expect(embedQuery('a')).rejects.toThrow('still loading')
    await vi.advanceTimersByTimeAsync(wait)
    await question
  }

  // Any other length would make `embed` throw.
  const vector = new Float32Array(EMBEDDING_DIM)
  async function answerNext() {
    const { jobId } = worker.post.mock.lastCall?.[0] ?? {}
    worker.onMessage.mock.lastCall?.[0]({ kind: 'embedded', jobId, vector })
    await vi.advanceTimersByTimeAsync(2000)
  }
  await answerNext()
  await answerNext()
  // Patience is back at 3000 ms after the answers, so this question survives 2000 ms. Had it
  // stayed at 0, the question would have been rejected.
  const question = embedQuery('b')
  await vi.advanceTimersByTimeAsync(2000)
  await answerNext()
  expect(await question).toBe(vector)
  expect(worker.kill).not.toHaveBeenCalled()
})

test('a worker that hangs is replaced, for passages and later questions alike', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // A new object for each start, so that the kill can be pinned on the first worker.
  const startWorker = () => ({ post: vi.fn(), onMessage: vi.fn(), onExit: vi.fn(), kill: vi.fn() })
  const start = vi.fn(startWorker)
  const { configureEmbedding, embedQuery, embedPassage } = createTextEmbedder({ start })
  configureEmbedding('models')

  const passage = expect(embedPassage('a')).rejects.toThrow('cancelled')
  // A passage has no patience limit, so nothing ends it before `GIVE_UP_MS` disposes of the queue.
  // The same queue then starts the second worker for the question.
  await vi.advanceTimersByTimeAsync(120_000)
  await passage
  expect(start.mock.results[0]?.value.kill).toHaveBeenCalledOnce()
  const question = expect(embedQuery('b')).rejects.toThrow('still loading')
  await vi.advanceTimersByTimeAsync(3000)
  await question
  expect(start).toHaveBeenCalledTimes(2)
})
