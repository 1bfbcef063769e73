/*
 * Checks how `persist` turns the tracks of a stop into one WAV with a record beside it, and where
 * the sound and notes go when it cannot. The order of retreat is the folder of stopped recordings,
 * then the unsaved recordings, and last a wait for room, in memory if not even the first folder
 * can be written. Errors keep their cause in front and end in a mark that says which of these
 * happened. The obstacles are real where possible: a file in a folder's place, or a script that
 * acts as FFmpeg; otherwise a single `fs` call is made to fail.
 */
import fs from 'node:fs'
import path from 'node:path'
import { stopDetailsSchema } from '@kelo/validation'
import { expect, onTestFinished, test, vi } from 'vitest'
import { testInstallation } from '../../../../test/support/facade/testFacade.ts'
import { speechWav } from '../../../../test/support/generatedModels/speechWav.ts'
import { opusTrack, testFfmpeg } from '../../../../test/support/media.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { wavDurationSec } from '../../asr/wav.ts'
import { adoptRecordings, stoppedRecordingsDir } from '../../audio/stoppedRecordings.ts'
import type { KeloConfig } from '../contract.ts'

const GOOD = opusTrack(speechWav([], { durationSec: 2 }))
/**
 * Bytes that FFmpeg cannot read as a track. Their exact number shows later whether they were kept
 * whole.
 */
const DAMAGED = new Uint8Array(2048).fill(7)
const NOTES = [{ id: 'n', text: 'бюджет', atSec: 5 }]

/** A Kelo that is handed the tracks of recordings whose meetings nobody has asked for yet. */
function setUp(config: Partial<KeloConfig> = {}) {
  const installation = testInstallation()
  const { userDataDir } = installation.base.config
  const { kelo, api } = installation.launch({ config })
  const unsaved = path.join(userDataDir, 'unsaved-recordings')
  return {
    ...installation,
    ...kelo.stops,
    api,
    stopped: stoppedRecordingsDir(userDataDir),
    unsaved,
    // Pairs of track and size: `recording-1000-0.mic.webm` gives 'mic' with its bytes, so a file
    // cut short in the move would be noticed.
    rescued: () =>
      installation
        .unsavedFiles()
        .map((name) => [name.split('.')[1], fs.statSync(path.join(unsaved, name)).size]),
  }
}

test('a track in parts becomes one WAV, and those of two stops at once stay apart', async () => {
  const { persist, tempFiles, api } = setUp()
  // Both stops get the same time, so only the counter at the end of the name can keep them apart.
  vi.spyOn(Date, 'now').mockReturnValue(1000)
  onTestFinished(() => void vi.restoreAllMocks())
  const parts = [GOOD.subarray(0, 999), GOOD.subarray(999)]
  const [first, second] = await Promise.all([
    persist({ mic: parts }),
    // As Windows has it when nothing played.
    persist({ mic: GOOD, system: new Uint8Array() }),
  ])

  expect(wavDurationSec(first.path)).toBeCloseTo(2, 1)
  // Either stop may finish last, and `stopCapture` reports the latest WAV, so it may match either
  // result.
  expect([first, second]).toContainEqual(await api.stopCapture())
  const names = ['recording-1000-0', 'recording-1000-1']
  // For each stop only the record and the WAV remain; the raw tracks are gone once they are mixed.
  expect(tempFiles()).toEqual(names.flatMap((name) => [`${name}.json`, `${name}.wav`]))
})

test('a virus scanner that holds its record for a moment costs a recording nothing', async () => {
  const { persist, unsavedFiles } = setUp()
  const refused = Object.assign(new Error(), { code: 'EPERM' })
  // Only the first rename fails and the next one is real, so the test passes only if the rename is
  // tried again.
  vi.spyOn(fs, 'renameSync').mockImplementationOnce(() => {
    throw refused
  })
  expect(wavDurationSec((await persist({ mic: GOOD })).path)).toBeCloseTo(2, 1)
  expect(unsavedFiles()).toEqual([])
})

// A track of zero bytes counts as no track, and without details there is nothing else to keep, so
// no file may stay behind.
test('a recording without any bytes is refused', async () => {
  const { persist, tempFiles } = setUp()
  await expect(persist({ system: new Uint8Array() })).rejects.toThrow(/^No audio captured$/)
  expect(tempFiles()).toEqual([])
})

test('the title and the notes of a recording without any sound are kept', async () => {
  const { persist, unsaved, ...files } = setUp()
  const details = stopDetailsSchema.parse({ title: 'Планёрка', elapsedSec: 9, notes: NOTES })
  await expect(persist({ details })).rejects.toThrow(/^No audio captured \[notes_rescued]$/)

  const [document = ''] = files.unsavedFiles()
  // The note has no type, so its line goes straight from the time to the text. The `s` flag lets
  // the pattern span the lines in between.
  expect(fs.readFileSync(path.join(unsaved, document), 'utf8')).toMatch(
    /^# Планёрка\n.*- \[00:05\] бюджет$/s,
  )
  expect(files.tempFiles()).toEqual([])
})

// In the last case the path names a folder, which exists but cannot be run, so the failure comes
// from the start of the process.
test.each([
  ['neither converts', {}, /^ffmpeg exited \d+: /],
  ['FFmpeg is missing', { ffmpegPath: undefined }, /^FFmpeg executable not found/],
  ['FFmpeg cannot start', { ffmpegPath: import.meta.dirname }, /^spawn /],
])('keeps the tracks when %s', async (_, config, cause) => {
  const { persist, tempFiles, rescued, api } = setUp(config)
  // Two different sizes, 2048 and 2048 − 48 = 2000, so that the rescued tracks cannot be confused.
  const failure = persist({ system: DAMAGED, mic: DAMAGED.slice(48) })

  await expect(failure).rejects.toThrow(cause)
  await expect(failure).rejects.toThrow(/ \[recording_rescued\]$/)
  expect(rescued()).toEqual([
    ['mic', 2000],
    ['system', 2048],
  ])
  expect(tempFiles()).toEqual([])
  expect(await api.stopCapture()).toMatchObject({ path: '' })
})

test('keeps both tracks when the disk has room only for the shorter one', async () => {
  const ffmpegPath = path.join(tempDir(), 'ffmpeg')
  // In blocks of 512 bytes: two seconds fit, and six do not.
  const script = `#!/bin/sh\nulimit -f 200\nexec '${testFfmpeg()}' "$@"\n`
  fs.writeFileSync(ffmpegPath, script, { mode: 0o755 })
  const { persist, rescued } = setUp({ ffmpegPath })
  const mic = opusTrack(speechWav([], { durationSec: 6 }))

  await expect(persist({ system: GOOD, mic })).rejects.toThrow('[recording_rescued]')
  // The shorter track converts, yet both are kept as raw tracks: a WAV with one of them alone must
  // not pass for the whole recording.
  expect(rescued()).toEqual([
    ['mic', mic.byteLength],
    ['system', GOOD.byteLength],
  ])
})

test('keeps a track that could not even be written to its folder', async () => {
  const { persist, stopped, rescued } = setUp()
  // The folder cannot be created, so the bytes have to go from memory straight to the unsaved
  // recordings.
  fs.writeFileSync(stopped, 'a file in the way')

  await expect(persist({ mic: GOOD })).rejects.toThrow('[recording_rescued]')
  expect(rescued()).toEqual([['mic', GOOD.byteLength]])
})

test('keeps a track whose folder lies on another file system', async () => {
  const { persist, tempFiles, rescued } = setUp()
  const moved = vi.spyOn(fs.promises, 'rename')
  // A rename cannot cross file systems and reports EXDEV, so the track has to be copied and then
  // deleted instead.
  moved.mockRejectedValueOnce(Object.assign(new Error(), { code: 'EXDEV' }))
  const anyFile = await fs.promises.open(import.meta.filename)
  // The class of file handles is not exported by Node, so its prototype is reached through a
  // handle to any file.
  const sync = vi.spyOn(Object.getPrototypeOf(anyFile), 'sync')
  await anyFile.close()

  await expect(persist({ mic: DAMAGED })).rejects.toThrow('[recording_rescued]')
  expect(rescued()).toEqual([['mic', 2048]])
  // Before a loss of power could take it with the track that was deleted.
  expect(sync).toHaveBeenCalled()
  expect(tempFiles()).toEqual([])
})

// `free` names the one folder that is cleared later. Tracks need only the folder of stopped
// recordings to become a meeting, while notes without sound go to the unsaved ones and never make
// a meeting.
test.each([
  ['tracks', { system: GOOD, mic: GOOD }, 'stopped', [{ hasAudio: true }]],
  ['notes without any sound', {}, 'unsaved', []],
] as const)(
  'holds %s in memory while they can be written nowhere',
  async (_, sound, free, meetings) => {
    const { persist, isAnyUnderWay, api, ...folders } = setUp()
    for (const folder of [folders.stopped, folders.unsaved]) fs.writeFileSync(folder, 'in the way')
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    // Moves the clock on by ten seconds at each call, so polling it also sets off the next
    // attempts.
    const isHeld = () => {
      vi.advanceTimersByTime(10_000)
      return isAnyUnderWay()
    }

    const details = stopDetailsSchema.parse({ notes: NOTES, transcribe: false })
    await expect(persist({ ...sound, details })).rejects.toThrow(/ \[recording_held\]$/)
    expect(isHeld()).toBe(true)
    fs.rmSync(folders[free])
    await expect.poll(isHeld).toBe(false)
    expect(await api.listMeetings()).toMatchObject(meetings)
  },
)

test('claims no rescue, and deletes nothing, when the tracks cannot be kept', async () => {
  const { persist, isAnyUnderWay, unsaved, tempFiles } = setUp()
  // Only the rescue is blocked here. The tracks were already written to their own folder, so they
  // can wait there and need not be held in memory.
  fs.writeFileSync(unsaved, 'a file in the way')

  await expect(persist({ mic: DAMAGED })).rejects.toThrow(/^ffmpeg exited .* \[recording_held\]$/s)
  expect(tempFiles()).toEqual([
    expect.stringMatching(/\.json$/),
    expect.stringMatching(/\.mic\.webm$/),
  ])
  // The next start finds them, so nothing is lost by a quit.
  expect(isAnyUnderWay()).toBe(false)
})

test('decodes nothing anew while the disk has no room at all', async () => {
  const ffmpegPath = path.join(tempDir(), 'ffmpeg')
  const runs = `${ffmpegPath}.runs`
  // Adds one byte to the file at each run and then fails, so the file's size is the number of
  // runs.
  fs.writeFileSync(ffmpegPath, `#!/bin/sh\necho >> '${runs}'\nexit 1\n`, { mode: 0o755 })
  const { persist, unsaved } = setUp({ ffmpegPath })
  fs.writeFileSync(unsaved, 'a file in the way')
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  await expect(persist({ mic: GOOD })).rejects.toThrow(/ \[recording_held\]$/)

  const { size } = fs.statSync(runs)
  // Set up only after the first failure, so the track is already on the disk and just the next
  // attempt meets the full one.
  const write = vi.spyOn(fs, 'writeFileSync').mockImplementation(() => {
    throw Object.assign(new Error(), { code: 'ENOSPC' })
  })
  onTestFinished(() => write.mockRestore())
  vi.advanceTimersByTime(10_000)
  // Once as it begins anew, and once as it gives up.
  await expect.poll(() => write.mock.calls.length).toBe(2)
  // An unchanged size means that FFmpeg was not started again: the attempt gives up at its first
  // write, before any decoding.
  expect(fs.statSync(runs).size).toBe(size)
})

test('takes over what older versions have left in folders that are there to be emptied', async () => {
  const [userData, temp, formerTemp] = [tempDir(), tempDir(), tempDir()]
  for (const folder of [temp, formerTemp]) {
    fs.mkdirSync(path.join(folder, 'kelo-recordings'))
    // Named after its folder, so the two files cannot overwrite each other when they meet in one
    // place.
    fs.writeFileSync(path.join(folder, `kelo-recordings/${path.basename(folder)}.wav`), 'audio')
  }
  await adoptRecordings({
    userData: () => userData,
    temp: () => temp,
    formerTemp: () => formerTemp,
  })
  // Looks one folder deep in all three places: both recordings are now under the user data, and
  // the temp folders hold none.
  const files = [userData, temp, formerTemp].map((cwd) => fs.globSync('*/*', { cwd }))
  expect(files).toEqual([[expect.any(String), expect.any(String)], [], []])
})
