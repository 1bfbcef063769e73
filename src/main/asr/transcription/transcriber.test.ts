import fs from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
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

function setUp({ withTimestamps = true } = {}) {
  const asrDir = tempDir()
  const correctionCsv = path.join(asrDir, 'corrections.csv')
  writeAsrModel(asrDir)
  fs.writeFileSync(correctionCsv, 'v2.0; релиз будет\nnever; проекта да')

  const real = createRecognizer(asrDir)
  const recognizer = {
    createStream: () => real.createStream(),
    decode: vi.fn<SherpaRecognizer['decode']>((stream) => real.decode(stream)),
    getResult: (stream) => {
      const result = real.getResult(stream)
      return withTimestamps ? result : { ...result, timestamps: undefined }
    },
  } satisfies SherpaRecognizer

  return {
    transcriber: new Transcriber({ asrDir, correctionCsv }, recognizer),
    wav: writeSampleRecording(path.join(asrDir, 'sample.wav')),
    decodes: () => recognizer.decode.mock.calls.length,
  }
}

test.each([true, false])(
  'corrects within a turn only (timed words: %s)',
  async (withTimestamps) => {
    const { transcriber, wav } = setUp({ withTimestamps })
    expect(lines(await transcriber.assign('m1', wav, TURNS, null))).toEqual([
      'g1 s1 00:01 привет коллеги обсудим бюджет проекта',
      'g2 s2 00:04 да v2.0 в пятницу',
      'g3 s1 00:07 хорошо нужно проверить сроки спасибо',
    ])
  },
)

test('the words of a recognition serve one speaker join of the same meeting', async () => {
  const { transcriber, wav, decodes } = setUp()
  const meeting = await transcriber.transcribeOnly(wav, {})
  await transcriber.transcribeExisting(wav, 'saved')

  await transcriber.assign(meeting.id, 'not read', TURNS, null)
  await transcriber.assign('saved', 'not read', TURNS, null)
  expect(decodes()).toBe(2)
  await transcriber.assign(meeting.id, wav, TURNS, null)
  expect(decodes()).toBe(3)
})

test('forgets words after five minutes, and those of the ninth meeting back', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { transcriber, wav, decodes } = setUp()
  const isRemembered = async (meetingId: string) => {
    const before = decodes()
    await transcriber.assign(meetingId, wav, TURNS, null)
    return decodes() === before
  }
  for (const id of 'abcdefghi') await transcriber.transcribeExisting(wav, id)

  vi.advanceTimersByTime(300_000)
  expect([await isRemembered('a'), await isRemembered('b')]).toEqual([false, true])
  vi.advanceTimersByTime(1)
  expect(await isRemembered('c')).toBe(false)
})

test('without timed words, a turn folded into a longer one loses none of the speech', async () => {
  const { transcriber, wav } = setUp({ withTimestamps: false })
  const turns = [
    { start: 1.5, end: 2, speaker: 1 },
    { start: 0.9, end: 3.5, speaker: 4 },
    { start: 6, end: 6.001, speaker: 4 },
    { start: 20, end: 21, speaker: 4 },
  ]
  expect(lines(await transcriber.assign('m1', wav, turns, 1))).toEqual([
    'g1 s1 00:01 привет коллеги обсудим бюджет проекта',
  ])
  expect(lines(await transcriber.transcribeExisting(wav, 'm1'))).toEqual([
    expect.stringMatching(/^g1 s1 00:00 привет .+ спасибо$/),
  ])
})

test('refuses a ceiling above the most participants a meeting can have', async () => {
  const { transcriber, wav } = setUp()
  await expect(transcriber.assign('m1', wav, TURNS, 9)).rejects.toThrow(
    'assign: ceiling 9 exceeds MAX_PARTICIPANTS 8',
  )
})
