/*
 * Generates a small diarization model whose weights are computed, not trained. Mel filters turn a
 * spectrum into bands, the first graph picks the band of each voice and packs eight frames into
 * one embedding, and the second unpacks them and scores each voice against a threshold. Both
 * graphs must agree on the packing, and the silence embedding must lie below the threshold.
 */
import fs from 'node:fs'
import path from 'node:path'
import { encodeModel, floats, integers, node, value } from './onnxGraph.ts'
import { MEL_BANDS, VOICE_COUNT, VOICE_SCALE, voiceBand } from './tones.ts'

const HIDDEN = 512
const SUBSAMPLING = 8
/**
 * 512 / 8 = 64 values for each 10 ms frame. The voices take the first `VOICE_COUNT` of them, so
 * there can be at most 64; the rest stay zero.
 */
const VALUES_PER_SUBFRAME = HIDDEN / SUBSAMPLING
const FREQUENCY_BINS = 257
/**
 * 31.25 Hz: a 512-point spectrum at 16 kHz has 512 / 2 + 1 = 257 bins, from 0 to 8000 Hz.
 */
const HZ_PER_BIN = 16_000 / 512
/** Levels are natural logarithms of power. */
const QUIETEST_VOICE_LEVEL = -5
const SILENCE_LEVEL = -16
/** A voice this much below the loudest one still counts, so that two can speak at once. */
const OVERLAP_MARGIN = 1.5

/** An encoder frame holds the level of every voice in each of its eight 10 ms frames. */
function embedGraph(): Uint8Array {
  // The convolution acts as a copy: voice 1 in subframe 2 lands at position 2 * 64 + 1 = 129.
  // Padding at the end keeps an incomplete last group, so 10 input frames give 2 embeddings, not
  // 1.
  return encodeModel({
    inputs: [value('features', 'float32', [1, 'n', MEL_BANDS])],
    outputs: [value('embeds', 'float32', [1, 'T', HIDDEN])],
    constants: [
      floats('voiceBands', [MEL_BANDS, VOICE_COUNT], (band, voice) =>
        Number(band === voiceBand(voice)),
      ),
      floats('stack', [HIDDEN, VOICE_COUNT, SUBSAMPLING], (position, voice, subframe) =>
        Number(position === subframe * VALUES_PER_SUBFRAME + voice),
      ),
    ],
    nodes: [
      node('MatMul', ['features', 'voiceBands'], 'levels'),
      node('Transpose', ['levels'], 'levelsByVoice', { perm: [0, 2, 1] }),
      node('Conv', ['levelsByVoice', 'stack'], 'stacked', {
        strides: [SUBSAMPLING],
        pads: [0, SUBSAMPLING - 1],
      }),
      node('Transpose', ['stacked'], 'embeds', { perm: [0, 2, 1] }),
    ],
  })
}

function stepGraph(): Uint8Array {
  // A logit is a voice's level minus the threshold. With levels -2, -3 and -9 the threshold is
  // max(-2 - 1.5, -5) = -3.5, giving 1.5, 0.5 and -5.5: two voices are above zero. The floor of -5
  // keeps the loudest voice of a silent frame from passing.
  return encodeModel({
    inputs: [value('embeds', 'float32', [1, 'T', HIDDEN])],
    outputs: [value('logits', 'float32', [1, 'n', VOICE_COUNT])],
    constants: [
      integers('bySubframe', [1, -1, VALUES_PER_SUBFRAME]),
      floats('unstack', [VALUES_PER_SUBFRAME, VOICE_COUNT], (position, voice) =>
        Number(position === voice),
      ),
      floats('margin', [1], () => OVERLAP_MARGIN),
      floats('quietest', [1], () => QUIETEST_VOICE_LEVEL),
    ],
    nodes: [
      node('Reshape', ['embeds', 'bySubframe'], 'subframes'),
      node('MatMul', ['subframes', 'unstack'], 'levels'),
      node('ReduceMax', ['levels'], 'loudest', { axes: [2] }),
      node('Sub', ['loudest', 'margin'], 'nearLoudest'),
      node('Max', ['nearLoudest', 'quietest'], 'threshold'),
      node('Sub', ['levels', 'threshold'], 'logits'),
    ],
  })
}

/** Slaney mel filters, one row of frequency bins per band. */
export function melFilters(): Float32Array {
  const { hz: bandHz, height: bandHeight } = VOICE_SCALE
  return Float32Array.from({ length: MEL_BANDS * FREQUENCY_BINS }, (_, index) => {
    const band = Math.floor(index / FREQUENCY_BINS)
    const hz = (index % FREQUENCY_BINS) * HZ_PER_BIN
    // Climbs from 0 at the centre of the band below to 1 at this band's own; `falling` mirrors it.
    // Their minimum is a triangle, negative outside it and so cut to 0. The scale is also asked
    // for bands -1 and `MEL_BANDS`, the outer edges.
    const rising = (hz - bandHz(band - 1)) / (bandHz(band) - bandHz(band - 1))
    const falling = (bandHz(band + 1) - hz) / (bandHz(band + 1) - bandHz(band))
    return Math.max(0, Math.min(rising, falling)) * bandHeight(band)
  })
}

/** Writes diarization graphs and data files that report voice n as speaker slot n. */
export function writeDiarModel(dir: string): void {
  // In the second graph this embedding scores -16 - (-5) = -11 for each voice, so none is
  // reported.
  const silence = new Float32Array(HIDDEN).fill(SILENCE_LEVEL)
  fs.mkdirSync(dir, { recursive: true })
  fs.writeFileSync(path.join(dir, 'embed.onnx'), embedGraph())
  fs.writeFileSync(path.join(dir, 'step_int8.onnx'), stepGraph())
  fs.writeFileSync(path.join(dir, 'mel_filters.bin'), melFilters())
  fs.writeFileSync(path.join(dir, 'silence_embeds.bin'), silence)
}
