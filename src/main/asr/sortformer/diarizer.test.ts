/*
 * Checks the diarizer from model files and a generated WAV to speaker turns, along with its life
 * cycle and its refusal of damaged files. The step from probabilities to turns is also tested
 * alone, on a hand-written table.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { writeDiarModel } from '../../../../test/support/generatedModels/diarModel.ts'
import { writeSpeechWav } from '../../../../test/support/generatedModels/speechWav.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { openWav } from '../wav.ts'
import { createSortformerDiarizer } from './diarizer.ts'
import { probsToSegments } from './segments.ts'

function modelDir(): string {
  const dir = tempDir()
  writeDiarModel(dir)
  return dir
}

test('a turn lasts while a slot is above one half, at most to the last frame', () => {
  // Four frames of 10 ms with two slots each. Slot 0 reads 0.5, 0.51, 0.51, 0.5 and speaks only in
  // the middle two, since exactly one half does not count; slot 1 is still speaking in the last
  // frame, so its turn is closed at 0.04 s.
  const probs = Float32Array.of(0.5, 0.9, 0.51, 0.9, 0.51, 0, 0.5, 0.9)
  expect(probsToSegments(probs, 4, 0.5, 2)).toEqual([
    { start: 0, end: 0.02, speaker: 1 },
    { start: 0.01, end: 0.03, speaker: 0 },
    { start: 0.03, end: 0.04, speaker: 1 },
  ])
})

test('finds overlapping voices, also on the edge of a chunk, until it is released', async () => {
  const dir = modelDir()
  const diarizer = await createSortformerDiarizer(dir)
  const script = [
    { at: 1, voice: 2, text: 'да' },
    { at: 1.2, voice: 0, text: 'hello' },
    { at: 27, voice: 7, text: 'да' },
  ]
  // The first two words overlap, as each lasts 0.32 s. The third runs from 27 to 27.32 s, across
  // the chunk edge at 340 * 80 ms = 27.2 s, and must still come out as one turn.
  const wav = openWav(writeSpeechWav(path.join(dir, 'a.wav'), script, { durationSec: 31.05 }))

  expect(await diarizer.process(wav)).toEqual(
    script.map(({ at, voice }) => ({
      start: expect.closeTo(at, 1),
      end: expect.closeTo(at + 0.32, 1),
      speaker: voice,
    })),
  )
  // 100 samples are less than one hop of 160, so there is no frame to score.
  expect(await diarizer.process({ ...wav, length: 100 })).toEqual([])
  await expect(diarizer.process({ ...wav, sampleRate: 44_100 })).rejects.toThrow(
    'expects 16000 Hz, got 44100',
  )

  await diarizer.release()
  await diarizer.release()
  await expect(diarizer.process(wav)).rejects.toThrow('already released')
})

test.each([
  ['silence_embeds.bin', 12, 'silence embedding must hold 512 floats, got 3'],
  ['mel_filters.bin', 40, 'mel filterbank must hold 128x257 floats, got 10'],
  ['mel_filters.bin', 7, 'must hold 32-bit floats, got 7 bytes'],
  ['step_int8.onnx', 100, 'step_int8.onnx'],
])('does not load with %s cut to %d bytes', async (file, bytes, message) => {
  // A fresh directory for each case keeps one truncated file from spoiling the next. 12 bytes are
  // 3 whole floats and fail on the count, while 7 bytes already fail on the division by 4.
  const dir = modelDir()
  fs.truncateSync(path.join(dir, file), bytes)
  await expect(createSortformerDiarizer(dir)).rejects.toThrow(message)
})
