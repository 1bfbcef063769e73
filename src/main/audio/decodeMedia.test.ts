/*
 * Decodes generated media with a real FFmpeg, much of it cut, damaged or oddly built, and checks
 * the WAV that comes out. `setUp` gives each test a source path, an output path and a `decode`
 * that joins them. Two things matter throughout: the WAV keeps the length and timing of the sound,
 * and `endedEarly` tells a whole file from an incomplete one. The rest covers refused sources,
 * cancelling, a full disk and the clearing of old imports.
 */
import fs from 'node:fs'
import path from 'node:path'
import { WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import { expect, test, vi } from 'vitest'
import { SAMPLE_SCRIPT, speechWav } from '../../../test/support/generatedModels/speechWav.ts'
import { testFfmpeg, writeMedia, writeVideo } from '../../../test/support/media.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { openWav, wavDurationSec } from '../asr/wav.ts'
import { clearImports, decodeMediaToWav, importsTempDir } from './decodeMedia.ts'
import { runFfmpeg } from './ffmpeg.ts'

function setUp() {
  const dir = tempDir()
  const output = path.join(dir, 'import.wav')
  // Each decode in a test writes to the same output, so a check of the WAV sees the latest one.
  const decode = (source: string, signal?: AbortSignal) =>
    decodeMediaToWav({ ffmpegPath: testFfmpeg(), source, output, signal })
  // Spaces, a comma, a dash and Cyrillic letters are there on purpose: the path must reach FFmpeg
  // in one piece.
  return { video: path.join(dir, 'встреча -1, partial file.mp4'), output, decode }
}

const SOUND = speechWav([], { durationSec: 2, sampleRate: 44_100 })

test('takes the sound of a video at 16 kHz', async () => {
  const { video, output, decode } = setUp()
  await decode(writeVideo(video, SOUND), new AbortController().signal)

  const { length, sampleRate } = openWav(output)
  expect([sampleRate, Math.round(length / sampleRate)]).toEqual([16_000, 2])
})

test('a change from mono to stereo on the way puts no silence into the sound', async () => {
  const { video, output, decode } = setUp()
  // Raw AAC can be joined byte by byte, so this makes one stream that turns from mono to stereo
  // after two seconds. FFmpeg goes by the content, not by the name ending in mp4.
  for (const channels of ['1', '2']) {
    const part = writeMedia(`${video}.aac`, SOUND, ['-ac', channels])
    fs.appendFileSync(video, fs.readFileSync(part))
  }

  await decode(video)
  expect(wavDurationSec(output)).toBeCloseTo(4, 0)
})

test.each(['m4a', 'mkv', 'ogg'])(
  'places the sound of an %s where the file has it',
  async (format) => {
    const { video, output, decode } = setUp()
    const sound = speechWav([], { durationSec: 30 })
    // The first filter drops the opening 12 seconds, the second those from 9 to 21. The timestamps
    // stay, so the gap has to be filled with silence; simply joined, either sound would last about
    // 18 seconds.
    for (const where of ['gt(t,12)', 'not(between(t,9,21))']) {
      const file = writeMedia(video.replace('mp4', format), sound, ['-af', `aselect='${where}'`])
      expect(await decode(file)).toEqual({ endedEarly: false })
      expect(wavDurationSec(output)).toBeCloseTo(30, 0)
    }
  },
)

test.each([
  ['mts', 'ac3'],
  ['mpg', 'mp2'],
  ['flv', 'aac'],
])('puts no silence before a later piece of a recording in %s', async (format, codec) => {
  const { video, output, decode } = setUp()
  const sound = speechWav([], { durationSec: 20 })
  // Moves the timestamps on by 15 seconds, as in a later piece of a longer recording. Filling that
  // up would give 35 seconds instead of 20.
  const options = ['-c:a', codec, '-output_ts_offset', '15']
  await decode(writeMedia(video.replace('mp4', format), sound, options))
  expect(wavDurationSec(output)).toBeCloseTo(20, 0)
})

test('hears the other tracks beside one that FFmpeg cannot decode', async () => {
  const { video, output, decode } = setUp()
  const file = writeMedia(video, speechWav(SAMPLE_SCRIPT), ['-map', '0', '-map', '0'])
  // Each write below puts four bytes in place of four, so the sizes and offsets in the file still
  // hold. `lastIndexOf` leaves the first track's description intact.
  const bytes = fs.readFileSync(file)
  // The second would pass for AAC by its description.
  bytes.write('mhm1', bytes.lastIndexOf('mp4a'))
  bytes.write('skip', bytes.lastIndexOf('esds'))
  fs.writeFileSync(file, bytes)

  expect(await decode(file)).toEqual({ endedEarly: false })
  expect(wavDurationSec(output)).toBeCloseTo(10, 0)
})

test('hears the last of ten microphones in one track', async () => {
  const { video, output, decode } = setUp()
  // Only the tenth channel carries the speech (c9 counts from zero), so a mix of the first few
  // would be silent.
  const file = writeMedia(`${video}.wav`, speechWav(SAMPLE_SCRIPT), ['-af', 'pan=10C|c9=c0'])
  await decode(file)
  const wav = openWav(output)
  expect(wav.read(0, wav.length).some((sample) => sample > 0.1)).toBe(true)
})

// From these seeds come bytes that pass for sound in dozens of channels: the first in the file of an
// FFmpeg 5, the second in that of an FFmpeg 7.
test.each([130, 151])(
  'keeps what lies before a damaged spot that FFmpeg cannot pass (%i)',
  async (seed) => {
    const { video, output, decode } = setUp()
    const file = writeMedia(video.replace('mp4', 'm4a'), speechWav(SAMPLE_SCRIPT))
    const bytes = fs.readFileSync(file)
    let random = seed
    // Overwrites the bytes from the middle up to nine tenths, and leaves the end as it was.
    for (let at = bytes.length >> 1; at < bytes.length * 0.9; at += 1) {
      random = (random * 48_271) % 2_147_483_647
      // A buffer keeps the low eight bits. From seed 130 the first value is 130 × 48,271 =
      // 6,275,230, which is stored as 158. The damage is therefore the same in each run.
      bytes[at] = random
    }
    fs.writeFileSync(file, bytes)

    const { endedEarly } = await decode(file)
    const keptSec = wavDurationSec(output) ?? 0
    expect(keptSec).toBeGreaterThan(5)
    // How far FFmpeg gets is left open, but the flag must agree with it: of about ten seconds,
    // less than nine means that some were lost.
    expect(endedEarly).toBe(keptSec < 9)
  },
)

// Without its Xing header an MP3 does not state its length, so the cut must show in the frames
// themselves. With faststart an M4A has its index in front, where the cut cannot reach it.
test.each([
  ['wav'],
  ['mp3'],
  ['mp3', '-write_xing', '0'],
  ['m4a', '-movflags', 'faststart'],
  ['aac'],
  ['ogg'],
  ['flac'],
  ['webm'],
  ['avi'],
])(
  'keeps what an incomplete copy in %s holds, and says that it is one',
  async (format, ...options) => {
    const { video, output, decode } = setUp()
    const copy = writeMedia(video.replace('mp4', format), speechWav(SAMPLE_SCRIPT), options)
    // The whole file must pass first, or the `true` after the cut would prove nothing.
    expect(await decode(copy)).toEqual({ endedEarly: false })

    fs.truncateSync(copy, Math.floor(fs.statSync(copy).size * 0.8))
    expect(await decode(copy)).toEqual({ endedEarly: true })
    expect(wavDurationSec(output)).toBeGreaterThan(4)
  },
)

test.each([
  ['mp4', 0.3],
  ['mkv', 0.8],
  ['avi', 0.8],
])('says so of an incomplete %s that had its full size from the start', async (format, share) => {
  const { video, decode } = setUp()
  // Puts the index of the MP4 at the front, so that it survives the loss of the later 70 percent.
  const options = format === 'mp4' ? ['-movflags', 'faststart'] : []
  const copy = writeVideo(video.replace('mp4', format), speechWav(SAMPLE_SCRIPT), options)
  expect(await decode(copy)).toEqual({ endedEarly: false })

  const size = fs.statSync(copy).size
  fs.truncateSync(copy, Math.floor(size * share))
  // Growing a file again fills it with zeros. After a cut to 0.8 they make up the last fifth, more
  // than the last eighth that `hasEmptyTail` looks at.
  fs.truncateSync(copy, size)
  expect(await decode(copy)).toEqual({ endedEarly: true })
})

// `SOUND` is silent, so these files end in zeros just like a copy that was never filled. They are
// told apart by the format name in their first twelve bytes.
test.each(['wav', 'aiff', 'caf'])(
  'takes silence at the end of an %s for a part of it',
  async (format) => {
    const { video, decode } = setUp()
    expect(await decode(writeMedia(video.replace('mp4', format), SOUND))).toEqual({
      endedEarly: false,
    })
  },
)

test('says so of a fragmented file that FFmpeg reads no further than a damaged spot', async () => {
  const { video, output, decode } = setUp()
  // Writes an index without sounds, followed by fragments of 500,000 microseconds, or half a
  // second each.
  const options = ['-movflags', 'empty_moov', '-frag_duration', '500000']
  const file = writeMedia(video.replace('mp4', 'm4a'), speechWav(SAMPLE_SCRIPT), options)
  expect(await decode(file)).toEqual({ endedEarly: false })

  const bytes = fs.readFileSync(file)
  // Within the table of a fragment's sounds.
  fs.truncateSync(file, bytes.lastIndexOf('trun') + 20)
  // The last box now claims more bytes than the file has left, so the walk over the boxes ends
  // past the file.
  expect(await decode(file)).toEqual({ endedEarly: true })
  expect(wavDurationSec(output)).toBeGreaterThan(8)

  fs.writeFileSync(file, bytes)
  // A box with short size 1 has its real size in the next eight bytes, here 0. That is less than
  // any header, so `isMp4CutOff` stops there and returns true for a fragmented file.
  fs.appendFileSync(file, '\0\0\0\u0001free\0\0\0\0\0\0\0\0')
  expect(await decode(file)).toEqual({ endedEarly: true })

  const middle = bytes.length >> 1
  // Blanks a quarter of the file from its middle on. The end stays intact, so the tail check finds
  // nothing and the walk over the boxes must notice. `fill` changes `bytes` itself, which is why
  // this case comes last.
  fs.writeFileSync(file, bytes.fill(0, middle, middle + (bytes.length >> 2)))
  expect(await decode(file)).toEqual({ endedEarly: true })
  expect(wavDurationSec(output)).toBeGreaterThan(3)
})

function damaged(video: string): string {
  fs.truncateSync(writeVideo(video, SOUND), 500)
  return video
}

/**
 * Drops each packet of the encoded sound, which leaves a track that is declared but holds nothing.
 */
const emptySound = (video: string) =>
  writeMedia(video, SOUND, ['-c:a', 'aac', '-bsf:a', 'noise=drop=1'])

/** A playlist of another file of the user. */
function playlist(video: string): string {
  // The listed file is good AAC, so a decode that followed the playlist would succeed and fail the
  // test.
  const other = writeMedia(`${video}.aac`, SOUND)
  fs.writeFileSync(
    video,
    `#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\n${other}\n#EXT-X-ENDLIST\n`,
  )
  return video
}

// Each function gets an unused path, prepares what it needs there and returns the source to
// decode. The missing file is simply that path with nothing written to it.
test.each<[string, (video: string) => string, RegExp]>([
  ['a video without sound', writeVideo, /^В файле нет звуковой дорожки$/],
  ['a video whose sound is empty', emptySound, /^В файле нет звуковой дорожки$/],
  ['a damaged file', damaged, /^ffmpeg exited \d+: /],
  ['a playlist', playlist, /not on whitelist|Invalid data/],
  ['a missing file', (video) => video, /ENOENT/],
  ['a folder', path.dirname, /regular file/],
  ['a URL', () => 'http://127.0.0.1:9/a.mp3', /absolute path/],
  ['an FFmpeg protocol', (video) => `concat:${writeVideo(video, SOUND)}`, /absolute path/],
])('refuses %s and leaves no output', async (_, sourceOf, message) => {
  const { video, output, decode } = setUp()
  await expect(decode(sourceOf(video))).rejects.toThrow(message)
  expect(fs.existsSync(output)).toBe(false)
})

test('a cancelled decode removes whatever had been written', async () => {
  const { video, output, decode } = setUp()
  // Stands in for a half-written WAV, as the signal below is aborted before the decode begins.
  fs.writeFileSync(output, 'partial')

  await expect(decode(writeVideo(video, SOUND), AbortSignal.abort())).rejects.toThrow(
    WORKER_CANCELLED_MSG,
  )
  expect(fs.existsSync(output)).toBe(false)
})

test('a cancel ends an FFmpeg that would otherwise run for ever', async () => {
  const { output } = setUp()
  const cancel = new AbortController()
  // The source has no end and -re reads it at playing speed, so nothing but the cancel can stop
  // this run.
  const endless = ['-re', '-f', 'lavfi', '-i', 'anullsrc', output]
  const run = runFfmpeg(testFfmpeg(), endless, cancel.signal)

  // Cancels only once FFmpeg has begun to write. `finally` also cancels when the wait times out,
  // so that no process is left running.
  await vi.waitUntil(() => fs.existsSync(output), 30_000).finally(() => cancel.abort())
  await expect(run).rejects.toThrow(WORKER_CANCELLED_MSG)
})

test.runIf(process.platform === 'linux')(
  'a full disk is a failure, also at the very end',
  async () => {
    const source = path.join(tempDir(), 'short.wav')
    fs.writeFileSync(source, speechWav(SAMPLE_SCRIPT))
    // Each write to /dev/full fails for lack of space. The path has no extension, so the format
    // must be given.
    const convert = runFfmpeg(testFfmpeg(), ['-i', source, '-f', 'wav', '-y', '/dev/full'])
    await expect(convert).rejects.toThrow('No space left')
  },
)

test('clears what was decoded before a crash, also by an older version', async () => {
  const [temp, formerTemp] = [tempDir(), tempDir()]
  for (const folder of [temp, formerTemp]) {
    fs.mkdirSync(importsTempDir(folder))
    fs.writeFileSync(path.join(importsTempDir(folder), 'import-1.wav'), 'audio')
  }
  await clearImports({ temp: () => temp, formerTemp: () => formerTemp })
  // Both folders must be empty: the imports folder itself goes, not only the WAV in it.
  expect([temp, formerTemp].flatMap((folder) => fs.readdirSync(folder))).toEqual([])
})
