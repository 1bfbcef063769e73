import type { SpeakerCacheConfig } from './cacheConfig.ts'
import { rows, topK } from './matrix.ts'

const NEVER = Number.NEGATIVE_INFINITY
const ALWAYS = Number.POSITIVE_INFINITY

/** Encoder frames, and for each of them every speaker's probability. */
export interface CachedFrames {
  embeds: Float32Array
  probs: Float32Array
}

function shareOfBudget(config: SpeakerCacheConfig, rate: number): number {
  const perSpeaker = Math.floor(config.cacheLength / config.numSpeakers)
  return Math.floor((perSpeaker - config.silenceFramesPerSpeaker) * rate)
}

/** For each speaker, how well every frame shows that voice: confidently, and alone. */
export function frameScores(probs: Float32Array, config: SpeakerCacheConfig): number[][] {
  const { numSpeakers, scoreThreshold } = config
  const flooredLog = (p: number) => Math.log(Math.max(p, scoreThreshold))
  const frames = Array.from({ length: probs.length / numSpeakers }, (_, frame) => {
    const row = rows(probs, numSpeakers, frame, frame + 1)
    return { row, allSilent: row.reduce((sum, p) => sum + flooredLog(1 - p), 0) }
  })
  const minPositiveScores = shareOfBudget(config, config.minPositiveRate)

  return Array.from({ length: numSpeakers }, (_, speaker) => {
    const scores = frames.map(({ row, allSilent }) => {
      const p = row[speaker] ?? 0
      return p <= 0.5 ? NEVER : flooredLog(p) - flooredLog(1 - p) + allSilent - Math.log(0.5)
    })
    // Doubtful frames are kept only for a speaker who has too few clear ones.
    const hasEnough = scores.filter((score) => score > 0).length >= minPositiveScores
    return hasEnough ? scores.map((score) => (score > 0 ? score : NEVER)) : scores
  })
}

function boostScores(scores: number[], k: number, boost: number): number[] {
  const best = new Set(topK(scores, k))
  return scores.map((score, frame) => (best.has(frame) ? score + boost : score))
}

/** Favours the newest frames, and each speaker's best, so that a talkative one cannot take all. */
function boosted(scores: number[], config: SpeakerCacheConfig): number[] {
  const recent = scores.map((score, frame) =>
    frame >= config.cacheLength ? score + config.latestFramesBoost : score,
  )
  const strong = boostScores(recent, shareOfBudget(config, config.strongBoostRate), 2 * Math.LN2)
  return boostScores(strong, shareOfBudget(config, config.weakBoostRate), Math.LN2)
}

/**
 * Keeps `cacheLength` rows: each speaker's best frames in time order and closed by silence,
 * speaker after speaker. Rows that no speaking frame could fill are silence too.
 */
export function compress(
  { embeds, probs }: CachedFrames,
  silence: Float32Array,
  config: SpeakerCacheConfig,
): CachedFrames {
  const { cacheLength, hiddenSize, numSpeakers, silenceFramesPerSpeaker } = config
  const numFrames = probs.length / numSpeakers
  const silenceSlots = Array<number>(silenceFramesPerSpeaker).fill(ALWAYS)
  const candidates = frameScores(probs, config).flatMap((scores) => [
    ...boosted(scores, config),
    ...silenceSlots,
  ])
  const keptFrames = topK(candidates, cacheLength)
    .filter((candidate) => candidates[candidate] !== NEVER)
    .sort((a, b) => a - b)
    .map((candidate) => candidate % (numFrames + silenceFramesPerSpeaker))

  const kept = {
    embeds: new Float32Array(cacheLength * hiddenSize),
    probs: new Float32Array(cacheLength * numSpeakers),
  }
  for (let row = 0; row < cacheLength; row += 1) {
    const frame = keptFrames[row]
    if (frame === undefined || frame >= numFrames) {
      kept.embeds.set(silence, row * hiddenSize)
    } else {
      kept.embeds.set(rows(embeds, hiddenSize, frame, frame + 1), row * hiddenSize)
      kept.probs.set(rows(probs, numSpeakers, frame, frame + 1), row * numSpeakers)
    }
  }
  return kept
}
