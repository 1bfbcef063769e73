/*
 * Drives RecordingSession through openRecordings, on real folders and mostly with a working
 * FFmpeg, and judges it by the files left behind. A recording that converts must end as one WAV
 * with its JSON record in the recordings folder. When a step fails, the tests follow the tracks to
 * the unsaved folder, into memory, or back to where they lay, and check that the mark at the end
 * of the error message tells the same story. To make a folder unusable, they put a plain file at
 * its path.
 */
import fs from 'node:fs'
import path from 'node:path'
import { stopDetailsSchema } from '@kelo/validation'
import { expect, onTestFinished, test, vi } from 'vitest'
import { speechWav } from '../../../test/support/generatedModels/speechWav.ts'
import { opusTrack, testFfmpeg } from '../../../test/support/media.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { openWav, type Wav, wavDurationSec } from '../asr/wav.ts'
import { adoptRecordings, openRecordings } from './recordingSession.ts'
import { createUnsavedRecordings } from './unsavedRecordings.ts'

const GOOD = opusTrack(speechWav([], { durationSec: 2 }))
/**
 * It has bytes, so persist does not leave it out as it does an empty track, and the failure comes
 * only when FFmpeg reads it.
 */
const DAMAGED = new Uint8Array(2048).fill(7)
const EMPTY = new Uint8Array()

const filesIn = (folder: string) => fs.globSync('*', { cwd: folder }).sort()

/**
 * Each call gets a root of its own, so no test sees the files of another. The overrides are spread
 * last, which lets an explicit ffmpegPath of undefined replace the working one.
 */
function setUp(overrides: { ffmpegPath?: string } = {}) {
  const root = tempDir()
  const recordings = path.join(root, 'kelo-recordings')
  const unsaved = path.join(root, 'unsaved-recordings')
  const { session, stopped } = openRecordings({
    tempDir: recordings,
    ffmpegPath: testFfmpeg(),
    unsavedRecordings: createUnsavedRecordings(root),
    ...overrides,
  })
  // Gives the source and the size of each rescued file. The source is the part of the name after
  // the first dot, as in "mic" from a name that ends in ".mic.webm", and the size shows that no
  // byte was lost.
  const rescued = () =>
    filesIn(unsaved).map((name) => [name.split('.')[1], fs.statSync(path.join(unsaved, name)).size])
  return { session, stopped, recordings, unsaved, rescued }
}

test.each([
  ['two tracks', { system: GOOD, mic: GOOD }],
  ['an empty system track', { system: EMPTY, mic: GOOD }],
  ['a track in parts', { mic: [GOOD.subarray(0, 999), GOOD.subarray(999)] }],
  ['a damaged system track', { system: DAMAGED, mic: GOOD }],
  ['a damaged microphone track', { system: GOOD, mic: DAMAGED }],
])('a recording with %s leaves one WAV and nothing else', async (_, buffers) => {
  const { session, recordings, rescued } = setUp()
  const wav = await session.persist(buffers)

  expect(wavDurationSec(wav.path)).toBeCloseTo(2, 1)
  expect(session.currentWav()).toBe(wav.path)
  // The tracks and the partial WAV must be gone. The JSON record stays beside the WAV for as long
  // as the recording waits there.
  expect(filesIn(recordings)).toEqual([
    path.basename(wav.path).replace('wav', 'json'),
    path.basename(wav.path),
  ])
  expect(rescued()).toEqual([])
})

/**
 * This is 216,000 s. Were the shared gap kept, the WAV would last about 216,008 s instead of 8.
 */
const WEEKEND_SEC = 60 * 3600

const say = (...seconds: number[]) =>
  seconds.map((sec) => ({ at: sec + 0.3, voice: 0, text: 'да' }))

function loudSeconds({ length, sampleRate, read }: Wav): number[] {
  const isLoud = (sec: number) =>
    read(sec * sampleRate, (sec + 1) * sampleRate).some((sample) => sample > 0.2)
  return [...Array(Math.ceil(length / sampleRate)).keys()].filter(isLoud)
}

// Both ways of being late must give the same result: a gap of 1 s at the very start of the track,
// and a startsSec of 1 that reaches the mix through the stop record.
test.each([
  ['has a gap while it is silent', 0, { 2: 2 }, {}, [1, 5, 6]],
  ['begins late', 0, { 0: 1 }, {}, [2, 4, 6]],
  ['begins late by a time of its own', 1, {}, {}, [2, 4, 6]],
  ['sleeps as long as the microphone', 0, { 2: WEEKEND_SEC }, { 2: WEEKEND_SEC }, [1, 3, 6]],
])(
  'words keep their place when the meeting sound %s',
  async (_, startSec, system, mic, expected) => {
    const wav = await setUp().session.persist({
      system: opusTrack(speechWav(say(1, 3)), system),
      mic: opusTrack(speechWav(say(6), { durationSec: 8 }), mic),
      details: stopDetailsSchema.parse({ startsSec: { system: startSec } }),
    })

    const sound = openWav(wav.path)
    expect(loudSeconds(sound)).toEqual(expected)
    expect(sound.length / sound.sampleRate).toBeCloseTo(8, 1)
  },
)

// The microphone ends after 2 s, so it cannot tell whether the system's gap of 4 s was silence or
// sleep. Only elapsedSec decides.
test.each([
  ['awake', 8, 8],
  ['asleep', 4, 4],
])(
  'silence after the microphone is lost counts if the computer was %s',
  async (_, elapsedSec, length) => {
    const wav = await setUp().session.persist({
      system: opusTrack(speechWav([], { durationSec: 4 }), { 2: 4 }),
      mic: GOOD,
      details: stopDetailsSchema.parse({ elapsedSec }),
    })
    expect(wavDurationSec(wav.path)).toBeCloseTo(length, 1)
  },
)

// The late start adds 1 s to both words and the gap adds 2 s to the second, so 1 becomes 2, and 3
// becomes 6.
test('words keep their place in a track without another beside it', async () => {
  const wav = await setUp().session.persist({
    system: opusTrack(speechWav(say(1, 3)), { 2: 2 }),
    details: stopDetailsSchema.parse({ elapsedSec: 7, startsSec: { system: 1 } }),
  })
  expect(loudSeconds(openWav(wav.path))).toEqual([2, 6])
})

test('recordings that stop at the same moment are kept and cleaned up apart', async () => {
  const { session, stopped, recordings } = setUp()
  // With the clock held still, only the session's sequence number keeps the two names apart:
  // recording-1000-0 and recording-1000-1.
  vi.spyOn(Date, 'now').mockReturnValue(1000)
  const [first] = await Promise.all([
    session.persist({ mic: GOOD }),
    session.persist({ mic: GOOD }),
  ])

  stopped.remove(first.path)
  // A second removal of the same recording must neither throw nor touch the other one.
  stopped.remove(first.path)
  expect(filesIn(recordings)).toEqual(['recording-1000-1.json', 'recording-1000-1.wav'])
})

// The pattern ends right after the message, so a mark would fail it: without sound, title or notes
// there is nothing to claim as rescued.
test('a recording without any bytes is refused', async () => {
  await expect(setUp().session.persist({ system: EMPTY })).rejects.toThrow(/^No audio captured$/)
})

test('the title and the notes of a recording without any sound are kept', async () => {
  const { session, unsaved, recordings } = setUp()
  const notes = [{ id: 'n', text: 'бюджет', atSec: 5 }]
  const details = { title: 'Планёрка', elapsedSec: 9, transcribe: true, notes }
  await expect(session.persist({ details })).rejects.toThrow(/^No audio captured \[notes_rescued]$/)

  const [document = ''] = filesIn(unsaved)
  // The s flag lets the pattern run across the lines between the title and the note. The note's
  // atSec of 5 is written as 00:05.
  expect(fs.readFileSync(path.join(unsaved, document), 'utf8')).toMatch(
    /^# Планёрка\n.*- \[00:05\] бюджет$/s,
  )
  expect(filesIn(recordings)).toEqual([])
})

// The three causes arise at different points: FFmpeg runs and fails, requireFfmpeg throws before
// any process starts, or spawn fails because the path is a folder. All must end in the same
// rescue.
test.each([
  ['neither converts', {}, /^ffmpeg exited \d+: /],
  ['FFmpeg is missing', { ffmpegPath: undefined }, /^FFmpeg executable not found/],
  ['FFmpeg cannot start', { ffmpegPath: import.meta.dirname }, /^spawn /],
])('keeps the tracks when %s', async (_, overrides, cause) => {
  const { session, recordings, rescued } = setUp(overrides)
  // Cutting 48 bytes off gives the tracks different sizes, 2000 and 2048, so a mix-up of the two
  // would show.
  const failure = session.persist({ system: DAMAGED, mic: DAMAGED.slice(48) })

  await expect(failure).rejects.toThrow(cause)
  await expect(failure).rejects.toThrow(/ \[recording_rescued\]$/)
  expect(rescued()).toEqual([
    ['mic', 2000],
    ['system', 2048],
  ])
  expect(filesIn(recordings)).toEqual([])
  expect(session.currentWav()).toBeNull()
})

test('keeps both tracks when the disk has room only for the shorter one', async () => {
  // The limit holds for the FFmpeg process alone, so the rescue can still write. At 16,000 samples
  // of 2 bytes a second, 2 s take 64,000 bytes and 6 s take 192,000, against a limit of 102,400.
  const ffmpegPath = path.join(tempDir(), 'ffmpeg')
  // In blocks of 512 bytes: two seconds fit, and six do not.
  const script = `#!/bin/sh\nulimit -f 200\nexec '${testFfmpeg()}' "$@"\n`
  fs.writeFileSync(ffmpegPath, script, { mode: 0o755 })
  const { session, rescued } = setUp({ ffmpegPath })
  const mic = opusTrack(speechWav([], { durationSec: 6 }))

  await expect(session.persist({ system: GOOD, mic })).rejects.toThrow('[recording_rescued]')
  expect(rescued()).toEqual([
    ['mic', mic.byteLength],
    ['system', GOOD.byteLength],
  ])
})

test('keeps a track that could not even be written to the temporary folder', async () => {
  const { session, recordings, rescued } = setUp()
  // Nothing can be written below a plain file, so the first write fails. persist lets go of a
  // track's bytes only once they are on disk, so the rescue still has them.
  fs.writeFileSync(recordings, 'a file in the way')

  await expect(session.persist({ mic: GOOD })).rejects.toThrow('[recording_rescued]')
  expect(rescued()).toEqual([['mic', GOOD.byteLength]])
})

test('keeps a track whose temporary folder lies on another file system', async () => {
  const { session, recordings, rescued } = setUp()
  // An open handle is the way to the prototype whose sync method the spy must watch.
  const anyFile = await fs.promises.open(import.meta.filename)
  const sync = vi.spyOn(Object.getPrototypeOf(anyFile), 'sync')
  await anyFile.close()
  // The damaged track fails in conversion, before a finished WAV would be synced and renamed, so
  // this one refusal and the one sync counted below belong to the rescue.
  vi.spyOn(fs.promises, 'rename').mockRejectedValueOnce(
    Object.assign(new Error(), { code: 'EXDEV' }),
  )

  await expect(session.persist({ mic: DAMAGED })).rejects.toThrow('[recording_rescued]')
  expect(rescued()).toEqual([['mic', 2048]])
  // Before a loss of power could take it with the track that was deleted.
  expect(sync).toHaveBeenCalledOnce()
  expect(filesIn(recordings)).toEqual([])
})

test('holds the tracks in memory while they can be written nowhere', async () => {
  const { session, stopped, recordings, unsaved } = setUp()
  for (const folder of [recordings, unsaved]) fs.writeFileSync(folder, 'a file in the way')
  // Only setTimeout is faked, so that the retry delay can be skipped while file access runs as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const onWrittenLate = vi.fn()

  const failure = session.persist({ system: GOOD, mic: GOOD }, onWrittenLate)
  await expect(failure).rejects.toThrow(/ \[recording_held\]$/)
  expect(stopped.isAnyUnderWay()).toBe(true)

  // The first retry still finds the file in the way and must set another timer. The second comes
  // after the folder is free, and succeeds.
  await vi.advanceTimersByTimeAsync(5000)
  fs.rmSync(recordings)
  await vi.advanceTimersByTimeAsync(5000)
  vi.useRealTimers()
  await expect.poll(() => onWrittenLate.mock.calls).toHaveLength(1)
  // A late write puts down the record and the tracks but does not mix them, so there is no WAV
  // yet.
  expect(filesIn(recordings).map((name) => name.replace(/^[^.]+/, ''))).toEqual([
    '.json',
    '.mic.webm',
    '.system.webm',
  ])
})

// There are no tracks here, so the stop record with its notes is all that the retry has to write.
test('holds the notes of a recording without any sound, too', async () => {
  const { session, stopped, recordings, unsaved } = setUp()
  for (const folder of [recordings, unsaved]) fs.writeFileSync(folder, 'a file in the way')
  const details = stopDetailsSchema.parse({ notes: [{ id: 'n', text: 'бюджет', atSec: 5 }] })

  await expect(session.persist({ details })).rejects.toThrow(/ \[recording_held\]$/)
  expect(stopped.isAnyUnderWay()).toBe(true)
})

test('claims no rescue, and deletes nothing, when the tracks cannot be kept', async () => {
  const { session, recordings, unsaved } = setUp()
  fs.writeFileSync(unsaved, 'a file in the way')

  // The lookahead refuses a rescue mark anywhere in the message, and needs the s flag because
  // FFmpeg's report can have several lines.
  await expect(session.persist({ mic: DAMAGED })).rejects.toThrow(/^ffmpeg exited (?!.*_rescued)/s)
  expect(filesIn(recordings)).toEqual([
    expect.stringMatching(/\.json$/),
    expect.stringMatching(/\.mic\.webm$/),
  ])
})

test('takes over what an older version has left in the folder of the system', () => {
  const { recordings } = setUp()
  const former = tempDir()
  fs.mkdirSync(path.join(former, 'kelo-recordings'))
  fs.writeFileSync(path.join(former, 'kelo-recordings/recording-1.wav'), 'audio')

  // The recordings folder is derived from what temp and formerTemp return, so both give the parent
  // folder.
  adoptRecordings({ temp: () => path.dirname(recordings), formerTemp: () => former })
  expect([filesIn(recordings), filesIn(former)]).toEqual([['recording-1.wav'], []])
})
