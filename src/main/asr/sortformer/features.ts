// The front end of the diarization model. Its values must match the model's own down to
// single-precision rounding, so which steps run in which precision matters.

export const SAMPLE_RATE = 16_000
export const HOP = 160
export const N_MELS = 128
const N_FFT = 512
const HALF = N_FFT / 2
const N_BINS = HALF + 1
const WIN_LENGTH = 400
const PREEMPH = 0.97
const LOG_GUARD = 2 ** -24

/** A symmetric Hann window in the middle of the transform's frame. */
const WINDOW = Float64Array.from({ length: N_FFT }, (_, position) => {
  const n = position - (N_FFT - WIN_LENGTH) / 2
  return n < 0 || n >= WIN_LENGTH ? 0 : 0.5 - 0.5 * Math.cos((2 * Math.PI * n) / (WIN_LENGTH - 1))
})
const BITREV = Uint16Array.from({ length: N_FFT }, (_, index) => {
  const bits = index.toString(2).padStart(Math.log2(N_FFT), '0')
  return Number.parseInt([...bits].reverse().join(''), 2)
})
const COS = Float64Array.from({ length: HALF }, (_, k) => Math.cos((2 * Math.PI * k) / N_FFT))
const SIN = Float64Array.from({ length: HALF }, (_, k) => -Math.sin((2 * Math.PI * k) / N_FFT))

/** The mel filters, one row of bins per band. Band m is zero outside bins `lo[m]` to `hi[m] - 1`. */
export interface MelBank {
  weights: Float32Array
  lo: Uint16Array
  hi: Uint16Array
}

export function numMelFrames(numSamples: number): number {
  return Math.floor(numSamples / HOP)
}

export function createMelBank(weights: Float32Array): MelBank {
  if (weights.length !== N_MELS * N_BINS) {
    throw new Error(`mel filterbank must hold ${N_MELS}x${N_BINS} floats, got ${weights.length}`)
  }
  const rows = Array.from({ length: N_MELS }, (_, band) =>
    weights.subarray(band * N_BINS, (band + 1) * N_BINS),
  )
  const counts = (weight: number) => weight !== 0
  return {
    weights,
    lo: Uint16Array.from(rows, (row) => Math.max(0, row.findIndex(counts))),
    hi: Uint16Array.from(rows, (row) => row.findLastIndex(counts) + 1),
  }
}

function preEmphasised(samples: Float32Array, index: number): number {
  if (index < 0 || index >= samples.length) return 0
  const previous = index === 0 ? 0 : (samples[index - 1] ?? 0)
  return Math.fround((samples[index] ?? 0) - PREEMPH * previous)
}

/** A radix-2 transform of input that stands in bit-reversed order. */
function fftInPlace(re: Float64Array, im: Float64Array): void {
  for (let half = 1; half < N_FFT; half *= 2) {
    const stride = HALF / half
    for (let k = 0; k < half; k += 1) {
      const cos = COS[k * stride] ?? 0
      const sin = SIN[k * stride] ?? 0
      for (let a = k; a < N_FFT; a += 2 * half) {
        const b = a + half
        const aRe = re[a] ?? 0
        const aIm = im[a] ?? 0
        const bRe = re[b] ?? 0
        const bIm = im[b] ?? 0
        const turnedRe = cos * bRe - sin * bIm
        const turnedIm = cos * bIm + sin * bRe
        re[a] = aRe + turnedRe
        im[a] = aIm + turnedIm
        re[b] = aRe - turnedRe
        im[b] = aIm - turnedIm
      }
    }
  }
}

/** Returns a function from a frame's index to its power spectrum, valid until the next call. */
function powerSpectra(samples: Float32Array): (frame: number) => Float64Array {
  const re = new Float64Array(N_FFT)
  const im = new Float64Array(N_FFT)
  const power = new Float64Array(N_BINS)

  return (frame) => {
    const base = frame * HOP - HALF
    for (let j = 0; j < N_FFT; j += 1) {
      re[BITREV[j] ?? 0] = preEmphasised(samples, base + j) * (WINDOW[j] ?? 0)
    }
    im.fill(0)
    fftInPlace(re, im)
    for (let k = 0; k < N_BINS; k += 1) power[k] = (re[k] ?? 0) ** 2 + (im[k] ?? 0) ** 2
    return power
  }
}

function bandEnergy(power: Float64Array, { weights, lo, hi }: MelBank, band: number): number {
  const end = hi[band] ?? 0
  let sum = 0
  for (let k = lo[band] ?? 0; k < end; k += 1) {
    sum += (weights[band * N_BINS + k] ?? 0) * (power[k] ?? 0)
  }
  return sum
}

/**
 * 128 log-mel values for each frame from `startFrame` up to `endFrame`, as far as the signal goes.
 * A frame's values depend on `samples` around it, and not on the range that was asked for.
 */
export function logMel(
  samples: Float32Array,
  bank: MelBank,
  startFrame: number,
  endFrame: number,
): Float32Array {
  const from = Math.max(0, startFrame)
  const count = Math.max(0, Math.min(numMelFrames(samples.length), endFrame) - from)
  const features = new Float32Array(count * N_MELS)
  const powerOf = powerSpectra(samples)

  for (let frame = 0; frame < count; frame += 1) {
    const power = powerOf(from + frame)
    for (let band = 0; band < N_MELS; band += 1) {
      features[frame * N_MELS + band] = Math.log(bandEnergy(power, bank, band) + LOG_GUARD)
    }
  }
  return features
}
