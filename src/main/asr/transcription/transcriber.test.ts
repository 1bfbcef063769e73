/*
 * Drives Transcriber end to end with a generated model and a sample recording, through both ways
 * of giving speech to speakers. Each test calls setUp for its own directory, model, corrections
 * and recognizer. Removing the timestamps there leaves no timed words and so forces the
 * turn-by-turn path.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { writeAsrModel } from '../../../../test/support/generatedModels/asrModel.ts'
import { writeSampleRecording } from '../../../../test/support/generatedModels/speechWav.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import type { DiarizationResult } from '../records.ts'
import { createRecognizer, type SherpaRecognizer } from './recognizer.ts'
import { Transcriber } from './transcriber.ts'

const TURNS = [
  { start: 0.9, end: 3.5, speaker: 5 },
  { start: 3.9, end: 6.5, speaker: 2 },
  { start: 6.9, end: 9.5, speaker: 5 },
]

const lines = ({ segments }: DiarizationResult) =>
  segments.map(({ id, speakerId, tc, text }) => `${id} ${speakerId} ${tc} ${text}`)

/**
 * The model and the CSV must be written before the recognizer and the Transcriber are built from
 * them. The second correction's phrase straddles the first change of speaker, "проекта" then "да",
 * so it must stay unreplaced.
 */
function setUp({ withTimestamps = true } = {}) {
  const asrDir = tempDir()
  const correctionCsv = path.join(asrDir, 'corrections.csv')
  writeAsrModel(asrDir)
  fs.writeFileSync(correctionCsv, 'v2.0; релиз будет\nnever; проекта да')

  const real = createRecognizer(asrDir)
  const recognizer = {
    createStream: () => real.createStream(),
    decode: (stream) => real.decode(stream),
    getResult: (stream) => {
      const result = real.getResult(stream)
      return withTimestamps ? result : { ...result, timestamps: undefined }
    },
  } satisfies SherpaRecognizer

  return {
    transcriber: new Transcriber({ asrDir, correctionCsv }, recognizer),
    wav: writeSampleRecording(path.join(asrDir, 'sample.wav')),
  }
}

test.each([true, false])(
  'corrects within a turn only (timed words: %s)',
  async (withTimestamps) => {
    const { transcriber, wav } = setUp({ withTimestamps })
    expect(lines(await transcriber.assign(wav, TURNS, null))).toEqual([
      'g1 s1 00:01 привет коллеги обсудим бюджет проекта',
      'g2 s2 00:04 да v2.0 в пятницу',
      'g3 s1 00:07 хорошо нужно проверить сроки спасибо',
    ])
  },
)

test('without timed words, a turn folded into a longer one loses none of the speech', async () => {
  const { transcriber, wav } = setUp({ withTimestamps: false })
  const turns = [
    { start: 1.5, end: 2, speaker: 1 },
    { start: 0.9, end: 3.5, speaker: 4 },
    { start: 6, end: 6.001, speaker: 4 },
    { start: 20, end: 21, speaker: 4 },
  ]
  // Folded to one speaker, the turn 0.9 to 3.5 absorbs 1.5 to 2 and must keep its end at 3.5, not
  // 2. The turn of one millisecond is under the decoder's minimum of 0.1 s and adds no line.
  expect(lines(await transcriber.assign(wav, turns, 1))).toEqual([
    'g1 s1 00:01 привет коллеги обсудим бюджет проекта',
  ])
  expect(lines((await transcriber.transcribeExisting(wav)).transcript)).toEqual([
    expect.stringMatching(/^g1 s1 00:00 привет .+ спасибо$/),
  ])
})

// The check comes before the WAV is opened; a null ceiling skips it.
test('refuses a ceiling above the most participants a meeting can have', async () => {
  const { transcriber, wav } = setUp()
  await expect(transcriber.assign(wav, TURNS, 9)).rejects.toThrow(
    'assign: ceiling 9 exceeds MAX_PARTICIPANTS 8',
  )
})
