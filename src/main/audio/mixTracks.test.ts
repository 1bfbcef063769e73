/*
 * Feeds generated Opus tracks to mixedWav and reads the resulting WAV back. The words lie at known
 * seconds, so sound that the mix has shifted, dropped or stretched shows as a wrong length or a
 * wrong list from loudSeconds.
 */
import fs from 'node:fs'
import { expect, test } from 'vitest'
import { speechWav } from '../../../test/support/generatedModels/speechWav.ts'
import { opusTrack } from '../../../test/support/media.ts'
import { mixedWav } from '../../../test/support/mixedWav.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { openWav, type Wav, wavDurationSec } from '../asr/wav.ts'

const GOOD = opusTrack(speechWav([], { durationSec: 2 }))
const DAMAGED = new Uint8Array(2048).fill(7)

test.each([
  ['two tracks', { system: GOOD, mic: GOOD }],
  ['a damaged system track', { system: DAMAGED, mic: GOOD }],
  ['a damaged microphone track', { system: GOOD, mic: DAMAGED }],
])('a recording with %s leaves one WAV and nothing else', async (_, tracks) => {
  const folder = tempDir()
  const wav = await mixedWav(folder, tracks)
  expect(wavDurationSec(wav)).toBeCloseTo(2, 1)
  expect(fs.readdirSync(folder)).toEqual(['recording.wav'])
})

const WEEKEND_SEC = 60 * 3600

/**
 * A word starts 0.3 s into its second, clear of the boundary, so that loudSeconds finds say(1, 3)
 * at [1, 3].
 */
const say = (...seconds: number[]) =>
  seconds.map((sec) => ({ at: sec + 0.3, voice: 0, text: 'да' }))

function loudSeconds({ length, sampleRate, read }: Wav): number[] {
  const isLoud = (sec: number) =>
    read(sec * sampleRate, (sec + 1) * sampleRate).some((sample) => sample > 0.2)
  return [...Array(Math.ceil(length / sampleRate)).keys()].filter(isLoud)
}

// The system track speaks at 1 and 3, the microphone at 6. A gap of 2 s at second 2 moves the 3 to
// 5, and a start 1 s late gives 2 and 4. A gap that both tracks share is cut out, so nothing
// moves.
test.each([
  ['has a gap while it is silent', 0, { 2: 2 }, {}, [1, 5, 6]],
  ['begins late', 0, { 0: 1 }, {}, [2, 4, 6]],
  ['begins late by a time of its own', 1, {}, {}, [2, 4, 6]],
  ['sleeps as long as the microphone', 0, { 2: WEEKEND_SEC }, { 2: WEEKEND_SEC }, [1, 3, 6]],
])(
  'words keep their place when the meeting sound %s',
  async (_, startSec, system, mic, expected) => {
    const tracks = {
      system: opusTrack(speechWav(say(1, 3)), system),
      mic: opusTrack(speechWav(say(6), { durationSec: 8 }), mic),
    }
    const wav = await mixedWav(tempDir(), tracks, { startsSec: { system: startSec } })

    const sound = openWav(wav)
    expect(loudSeconds(sound)).toEqual(expected)
    expect(sound.length / sound.sampleRate).toBeCloseTo(8, 1)
  },
)

// The system track has 4 s of sound and a gap of 4 s, so it spans 8 s. The gap stays if 8 s have
// elapsed, and goes if only 4 have.
test.each([
  ['awake', 8, 8],
  ['asleep', 4, 4],
])(
  'silence after the microphone is lost counts if the computer was %s',
  async (_, elapsedSec, length) => {
    const system = opusTrack(speechWav([], { durationSec: 4 }), { 2: 4 })
    const wav = await mixedWav(tempDir(), { system, mic: GOOD }, { elapsedSec })
    expect(wavDurationSec(wav)).toBeCloseTo(length, 1)
  },
)

test('words keep their place in a track without another beside it', async () => {
  const system = opusTrack(speechWav(say(1, 3)), { 2: 2 })
  const wav = await mixedWav(tempDir(), { system }, { elapsedSec: 7, startsSec: { system: 1 } })
  expect(loudSeconds(openWav(wav))).toEqual([2, 6])
})
