import { OFFLINE_CACHE_CONFIG, type SpeakerCacheConfig } from './cacheConfig.ts'
import { concatRows, logistic, rows } from './matrix.ts'
import { SpeakerCache } from './speakerCache.ts'

// In encoder frames of 80 ms: chunks of 27.2 s, each with 3.2 s of look-ahead.
const CHUNK_LENGTH = 340
const CHUNK_RIGHT_CONTEXT = 40

interface ChunkLoopDeps {
  /** The encoder frames of the recording from `start` up to `end`. */
  embed(start: number, end: number): Promise<Float32Array>
  /** Every speaker's logit for each spectrogram frame of `numFrames` encoder frames. */
  step(embeds: Float32Array, numFrames: number): Promise<Float32Array>
  /** The model's learned encoder frame for silence. */
  silence: Float32Array
  onProgress?: (fraction: number) => void
}

interface ChunkLoopOptions {
  chunkLength?: number
  rightContext?: number
  cache?: SpeakerCacheConfig
}

function checkSize(graph: string, unit: string, result: Float32Array, expected: number): void {
  if (result.length === expected) return
  throw new Error(`Sortformer ${graph} returned ${result.length} ${unit}, expected ${expected}`)
}

/** Every speaker's probability in each of `numFrames` spectrogram frames, frame after frame. */
export async function runChunkLoop(
  numFrames: number,
  { embed, step, silence, onProgress }: ChunkLoopDeps,
  options: ChunkLoopOptions = {},
): Promise<Float32Array> {
  if (numFrames <= 0) return new Float32Array()

  const { chunkLength = CHUNK_LENGTH, rightContext = CHUNK_RIGHT_CONTEXT } = options
  const config = options.cache ?? OFFLINE_CACHE_CONFIG
  const { hiddenSize, numSpeakers, subsampling } = config
  const numEmbeds = Math.ceil(numFrames / subsampling)
  const probs = new Float32Array(numFrames * numSpeakers)
  const cache = new SpeakerCache(config)

  for (let start = 0; start < numEmbeds; start += chunkLength) {
    const end = Math.min(start + chunkLength, numEmbeds)
    const lookAheadEnd = Math.min(end + rightContext, numEmbeds)
    const chunk = await embed(start, lookAheadEnd)
    checkSize('embed', 'values', chunk, (lookAheadEnd - start) * hiddenSize)

    const remembered = cache.getEmbeds()
    const input = concatRows(remembered, chunk)
    const inputFrames = input.length / hiddenSize
    const logits = await step(input, inputFrames)
    checkSize('step', 'logits', logits, inputFrames * subsampling * numSpeakers)
    cache.update(input, logits, silence, end - start)

    // The last encoder frame may reach beyond the signal.
    const ownRows = Math.min(end * subsampling, numFrames) - start * subsampling
    const firstRow = (remembered.length / hiddenSize) * subsampling
    const own = rows(logits, numSpeakers, firstRow, firstRow + ownRows)
    probs.set(own.map(logistic), start * subsampling * numSpeakers)
    onProgress?.(end / numEmbeds)
  }
  return probs
}
