/*
 * Runs the chunk loop on a fake model whose output encodes frame positions, so that a row taken
 * from the wrong chunk or offset shows up as a wrong probability.
 */
import { expect, test, vi } from 'vitest'
import { runChunkLoop } from './chunkLoop.ts'
import { logistic } from './matrix.ts'

/** A model whose logits tell which 10 ms frame of the recording they were computed for. */
function revealingModel() {
  return {
    embed: vi.fn(async (start: number, end: number) =>
      new Float32Array((end - start) * 512).map((_, i) => start + Math.floor(i / 512)),
    ),
    step: vi.fn(async (embeds: Float32Array, count: number) =>
      new Float32Array(count * 64).map((_, i) => {
        const row = Math.floor(i / 8)
        // Encoder frame 340, third row, gives (340 * 8 + 2) / 8000: the absolute spectrogram frame
        // over 8000, whatever cached rows precede it.
        return ((embeds[Math.floor(row / 8) * 512] ?? 0) * 8 + (row % 8)) / 8000
      }),
    ),
    silence: new Float32Array(512).fill(-1000),
    onProgress: vi.fn<(fraction: number) => void>(),
  }
}

test('takes every frame from its own chunk, with a bounded input to each step', async () => {
  const model = revealingModel()
  const probs = await runChunkLoop(7997, model)

  expect(model.embed.mock.calls).toEqual([
    [0, 380],
    [340, 720],
    [680, 1000],
  ])
  // From the second step on, 304 remembered frames come first, the cache length of 264 plus the
  // FIFO length of 40: 304 + 380 = 684 and 304 + 320 = 624.
  expect(model.step.mock.calls.map(([, count]) => count)).toEqual([380, 684, 624])
  expect(model.onProgress.mock.calls.flat()).toEqual([0.34, 0.68, 1])
  expect(probs).toHaveLength(7997 * 8)
  // Neighbouring frames differ by at least 2e-5 here, so the tolerance of 1e-6 still catches a
  // shift by a single frame.
  const misplaced = probs.findIndex(
    (p, i) => Math.abs(p - logistic(Math.floor(i / 8) / 8000)) > 1e-6,
  )
  expect(misplaced).toBe(-1)
})

// 80 spectrogram frames make 10 encoder frames, hence 10 * 512 values and 10 * 8 * 8 logits.
test.each([
  ['embed', 'Sortformer embed returned 3 values, expected 5120'],
  ['step', 'Sortformer step returned 3 logits, expected 640'],
])('fails when %s returns a result of the wrong size', async (graph, message) => {
  const model = { ...revealingModel(), [graph]: async () => new Float32Array(3) }
  await expect(runChunkLoop(80, model)).rejects.toThrow(message)
})
