/*
 * Compares the log-mel features with a slow calculation written straight from the formula, then
 * checks how ranges are cut and joined and what silence yields. The signal is a fixed formula, so
 * each run sees the same samples.
 */
import { expect, test } from 'vitest'
import { melFilters } from '../../../../test/support/generatedModels/diarModel.ts'
import { createMelBank, logMel } from './features.ts'

const bank = createMelBank(melFilters())
/**
 * 4077 samples hold 25 whole hops of 160, which makes frames 0 to 24; the 77 left over add none.
 */
const noise = Float32Array.from({ length: 4077 }, (_, i) => Math.sin(i * i + 1) / 2)
const range = (length: number) => [...Array(length).keys()]
const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

/** One frame straight from the definition, with a direct Fourier transform. */
function referenceFrame(frame: number): number[] {
  const windowed = range(400).map((n) => {
    // The window is centred on the frame's hop: frame 0 covers samples -200 to 199, and those
    // before the signal count as zero.
    const i = frame * 160 - 200 + n
    const emphasised = i < noise.length ? (noise[i] ?? 0) - 0.97 * (noise[i - 1] ?? 0) : 0
    return emphasised * Math.sin((Math.PI * n) / 399) ** 2
  })
  // A transform of length 512 over real input has 257 distinct bins. The window fills only 400
  // places, and leaving out the rest equals padding with zeros.
  const power = range(257).map((k) => {
    const along = (wave: (angle: number) => number) =>
      sum(windowed.map((x, n) => x * wave((2 * Math.PI * k * n) / 512)))
    return along(Math.cos) ** 2 + along(Math.sin) ** 2
  })
  // Weights lie band after band, 257 to a band. The added 2 ** -24 keeps the logarithm finite for
  // a band without energy.
  return range(128).map((band) =>
    Math.log(sum(power.map((p, k) => p * (bank.weights[band * 257 + k] ?? 0))) + 2 ** -24),
  )
}

test.each([0, 1, 12, 24])('frame %d agrees with the definition', (frame) => {
  const expected = referenceFrame(frame).map((value) => expect.closeTo(value, 4))
  expect([...logMel(noise, bank, frame, frame + 1)]).toEqual(expected)
})

test('pieces of a range join to the whole, and a range is cut to the signal', () => {
  const pieces = [
    logMel(noise, bank, -3, 7),
    logMel(noise, bank, 7, 99),
    logMel(noise, bank, 30, 40),
  ]
  // Frames -3 to 6 shrink to 0 to 6, 7 to 98 end at 24, and 30 to 39 lie wholly outside: 7 + 18 +
  // 0 = 25.
  expect(pieces.map((piece) => piece.length / 128)).toEqual([7, 18, 0])
  expect(pieces.flatMap((piece) => [...piece])).toEqual([...logMel(noise, bank, 0, 25)])
})

test('digital silence is the logarithm of the guard', () => {
  const values = new Set(logMel(new Float32Array(1600), bank, 0, 10))
  // Rounded to 32 bits because the features are stored that way; the unrounded double would not be
  // equal.
  expect([...values]).toEqual([Math.fround(-24 * Math.LN2)])
})
