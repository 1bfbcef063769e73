import type { SpeakerCacheConfig } from './cacheConfig.ts'
import { type CachedFrames, compress } from './compression.ts'
import { concatRows, logistic, rows } from './matrix.ts'

/**
 * The bounded memory that precedes every chunk in the model's input: telling frames of each voice
 * met so far, then a FIFO of the latest frames. It is what keeps a speaker in the same slot.
 */
export class SpeakerCache {
  readonly #config: SpeakerCacheConfig
  #cached: CachedFrames = { embeds: new Float32Array(), probs: new Float32Array() }
  #fifo: Float32Array = new Float32Array()
  #isCompressed = false

  constructor(config: SpeakerCacheConfig) {
    this.#config = config
  }

  getEmbeds(): Float32Array {
    return concatRows(this.#cached.embeds, this.#fifo)
  }

  /** Takes in one step, whose input was `getEmbeds()`, the chunk, and any look-ahead. */
  update(
    inputEmbeds: Float32Array,
    logits: Float32Array,
    silence: Float32Array,
    numChunkFrames: number,
  ): void {
    const { hiddenSize, cacheLength } = this.#config
    const numCacheFrames = this.#cached.embeds.length / hiddenSize
    const numFifoFrames = this.#fifo.length / hiddenSize + numChunkFrames
    const cacheEnd = numCacheFrames + this.#numPoppedFrames(numFifoFrames)

    this.#fifo = rows(inputEmbeds, hiddenSize, cacheEnd, numCacheFrames + numFifoFrames).slice()
    if (cacheEnd === numCacheFrames) return

    // Compressed rows are out of their order, so what the model makes of them now is not trusted.
    const probs = this.#isCompressed
      ? concatRows(this.#cached.probs, this.#poolProbs(logits, numCacheFrames, cacheEnd))
      : this.#poolProbs(logits, 0, cacheEnd)
    this.#cached = { embeds: rows(inputEmbeds, hiddenSize, 0, cacheEnd).slice(), probs }

    if (cacheEnd > cacheLength) {
      this.#cached = compress(this.#cached, silence, this.#config)
      this.#isCompressed = true
    }
  }

  #numPoppedFrames(numFifoFrames: number): number {
    const { fifoLength, updatePeriod } = this.#config
    if (numFifoFrames <= fifoLength) return 0
    return Math.min(numFifoFrames, Math.max(updatePeriod, numFifoFrames - fifoLength))
  }

  /** Each speaker's mean probability in the encoder frames from `start` up to `end`. */
  #poolProbs(logits: Float32Array, start: number, end: number): Float32Array {
    const { numSpeakers, subsampling } = this.#config
    return Float32Array.from({ length: (end - start) * numSpeakers }, (_, index) => {
      const firstRow = (start + Math.floor(index / numSpeakers)) * subsampling
      let sum = 0
      for (let row = firstRow; row < firstRow + subsampling; row += 1) {
        sum += logistic(logits[row * numSpeakers + (index % numSpeakers)] ?? 0)
      }
      return sum / subsampling
    })
  }
}
