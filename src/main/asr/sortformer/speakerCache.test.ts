import { expect, test } from 'vitest'
import { OFFLINE_CACHE_CONFIG } from './cacheConfig.ts'
import { compress, frameScores } from './compression.ts'
import { concatRows, topK } from './matrix.ts'
import { SpeakerCache } from './speakerCache.ts'

// A frame is one value, its own number, so that a cache reads as the list of frames it holds.
const CONFIG = {
  ...OFFLINE_CACHE_CONFIG,
  hiddenSize: 1,
  numSpeakers: 2,
  subsampling: 2,
  fifoLength: 4,
  updatePeriod: 3,
  cacheLength: 8,
}
const S = -1
const SILENCE = Float32Array.of(S)
const frames = (from: number, to: number) =>
  Float32Array.from({ length: to - from }, (_, i) => from + i)

/** One step with two frames of look-ahead, in which `speakerOf` says whom the model hears. */
function step(cache: SpeakerCache, from: number, to: number, speakerOf: (frame: number) => number) {
  const input = concatRows(cache.getEmbeds(), frames(from, to + 2))
  const logits = [...input].flatMap((frame) => {
    const row = [0, 1].map((speaker) => (speakerOf(frame) === speaker ? 3 : -3))
    return [...row, ...row]
  })
  cache.update(input, Float32Array.from(logits), SILENCE, to - from)
  return [...cache.getEmbeds()]
}

test('ranks equal values, infinite ones too, by position', () => {
  expect(topK([1, 3, 3, -Infinity, Infinity, -Infinity], 9)).toEqual([4, 1, 2, 0, 3, 5])
})

test('scores overlapped speech low, and drops it for a speaker who has clearer frames', () => {
  const scores = (...probs: number[]) => frameScores(Float32Array.from(probs), CONFIG)[0]
  expect(scores(0.6, 0.9, 0.5, 0)).toEqual([expect.closeTo(Math.log(0.3)), -Infinity])
  expect(scores(0.6, 0.9, 0.9, 0.1)).toEqual([-Infinity, expect.closeTo(Math.log(1.62))])
})

test.each([
  ['000000111111', [0, 1, S, 8, 9, 10, 11, S]],
  ['1..........0', [11, S, 0, S, S, S, S, S]],
  ['............', [S, S, S, S, S, S, S, S]],
])('compresses frames spoken by %s', (speakers, kept) => {
  const probs = [...speakers].flatMap((who) => ['0', '1'].map((slot) => (who === slot ? 0.9 : 0.1)))
  const result = compress(
    { embeds: frames(0, 12), probs: Float32Array.from(probs) },
    SILENCE,
    CONFIG,
  )
  expect([...result.embeds]).toEqual(kept)
  expect(kept.map((_, row) => result.probs[row * 2] === 0)).toEqual(
    kept.map((frame) => frame === S),
  )
})

test.each([
  ['clear', [0, 0.6, 0], 48],
  ['doubtful', [0, 0.55, 0.5], 24],
])('a talkative speaker leaves room in a real cache for a %s one', (_, quiet, share) => {
  const config = { ...OFFLINE_CACHE_CONFIG, hiddenSize: 1 }
  const probs = new Float32Array(604 * config.numSpeakers)
  for (let frame = 0; frame < 604; frame += 1) {
    probs.set(frame < 100 ? quiet : [0.99], frame * config.numSpeakers)
  }

  const { embeds } = compress({ embeds: frames(0, 604), probs }, SILENCE, config)
  // Among equal frames the newest 340 are preferred, and every slot ends with a row of silence.
  const talkative = frames(264, 264 + 256 - share)
  expect([...embeds]).toEqual([...talkative, S, ...frames(0, share), ...Array(7).fill(S)])
})

test('judges frames anew until the first compression, and never after it', () => {
  const cache = new SpeakerCache(CONFIG)
  const nobody = () => -1
  expect(step(cache, 0, 4, nobody)).toEqual([0, 1, 2, 3])
  expect(step(cache, 4, 5, nobody)).toEqual([0, 1, 2, 3, 4])

  const heard: Record<number, number> = { 1: 1, 6: 0 }
  expect(step(cache, 5, 13, (frame) => heard[frame] ?? -1)).toEqual([
    6,
    S,
    1,
    S,
    S,
    S,
    S,
    S,
    9,
    10,
    11,
    12,
  ])
  // One more frame pushes out a whole update period.
  expect(step(cache, 13, 14, (frame) => (frame === 11 ? 1 : -1))).toEqual([
    6,
    S,
    1,
    11,
    S,
    S,
    S,
    S,
    12,
    13,
  ])
})
