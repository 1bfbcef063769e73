/*
 * Checks the header of a meeting saved without a transcript, whose length comes from the WAV or,
 * failing that, from the elapsed seconds.
 */
import path from 'node:path'
import { expect, test } from 'vitest'
import { writeSpeechWav } from '../../../test/support/generatedModels/speechWav.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { buildAudioOnlyMeeting } from './newMeeting.ts'

const START = new Date(2020, 5, 10, 23, 58)

test('an audio-only meeting is dated by its start and lasts as long as its audio', () => {
  // 150 s is 2.5 minutes and rounds to 3, where the 6000 elapsed seconds would give 100. The end
  // passes midnight, yet the date stays that of the start.
  const wav = writeSpeechWav(path.join(tempDir(), 'a.wav'), [], { durationSec: 150 })
  const request = { title: '  Синк ', project: 'Альфа', elapsedSec: 6000 }

  expect(buildAudioOnlyMeeting(wav, request, START)).toMatchObject({
    id: expect.stringMatching(/^m[0-9a-z]+$/),
    title: 'Синк',
    project: 'Альфа',
    date: '2020-06-10',
    dateLabel: '10 июня',
    group: 'Ранее',
    time: '23:58–00:01',
    durationMin: 3,
    segments: [],
    transcriptStatus: 'none',
  })
})

test.each([
  [600, 10],
  [5, 1],
])('without readable audio, %d elapsed seconds count as %d min', (elapsedSec, durationMin) => {
  // Nothing is written at this path, so the elapsed time decides; 5 s rounds to 0 and is raised to
  // 1.
  const missing = path.join(tempDir(), 'a.wav')
  expect(buildAudioOnlyMeeting(missing, { title: ' ', elapsedSec }, START)).toMatchObject({
    title: 'Новая встреча',
    durationMin,
  })
})
