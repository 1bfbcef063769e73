import fs from 'node:fs'
import path from 'node:path'
import { errorCode } from '../../shared/errors.ts'
import { wavDurationSec } from '../asr/wav.ts'
import type { Paths } from '../shell/shell.ts'
import { isCutOff } from './cutOff.ts'
import { FfmpegExitError, requireFfmpeg, runFfmpeg, SPEECH_FORMAT_ARGS } from './ffmpeg.ts'
import { hasRestarted, mixOfTracks, readSound, type Sound } from './soundTracks.ts'

/** Where the decoded audio of an import waits to become a meeting. */
export function importsTempDir(tempDir: string): string {
  return path.join(tempDir, 'kelo-imports')
}

/** The formats that hold their own sound. A playlist has FFmpeg open whatever file it names. */
const SELF_CONTAINED =
  'aac,ac3,aiff,amr,asf,au,avi,caf,eac3,flac,flv,loas,matroska,mov,mp3,mpeg,mpegts,ogg,w64,wav'

/**
 * FFmpeg gives places in a room to channels that have none, and then drops some of the many
 * microphones of a field recorder. Up to eight it drops none.
 */
const NAME_FEW_CHANNELS = ['-guess_layout_max', '8']

const NO_SOUND = 'В файле нет звуковой дорожки'

/** FFmpeg reports these and still ends as if all were well. */
const ENDED_EARLY =
  /: partial file|File ended prematurely|Input\/output error|Error during demuxing|\[aac @ .*Packet corrupt/
/** FFmpeg reads every header of a fragmented file first, and gives the file up for a broken one. */
const BROKEN_HEADER = /error reading header/
const READ_HEADERS_LATE = ['-fflags', 'ignidx']
/** FFmpeg has taken a damaged spot for sound in dozens of channels, and gone no further. */
const GAVE_UP = /Error reinitializing filters/
/** A stated length is rounded, and can count the padding of the encoder. */
const LENGTH_SLACK_SEC = 1

interface DecodeRequest {
  ffmpegPath: string | undefined
  source: string
  /** Its folder must exist. The file exists afterwards only if the decode succeeded. */
  output: string
  signal?: AbortSignal
}

interface DecodedMedia {
  /** The source is an incomplete copy, or its drive went away. The output has what was read. */
  endedEarly: boolean
}

/** FFmpeg would take anything else for a protocol such as "http:", or wait on a pipe for ever. */
async function openLocalFile(source: string): Promise<fs.promises.FileHandle> {
  if (path.isAbsolute(source) && (await fs.promises.stat(source)).isFile()) {
    return fs.promises.open(source)
  }
  throw new Error('The media to import must be an absolute path to a regular file')
}

async function describe(ffmpeg: string, input: string[], signal?: AbortSignal): Promise<Sound> {
  // The tracks must come last in the report, which is cut to its end.
  const nothing = ['-map_metadata', '-1', '-map_chapters', '-1', '-f', 'ffmetadata', '-y', 'pipe:']
  const args = ['-hide_banner', '-loglevel', 'info', ...input, ...nothing]
  return readSound(await runFfmpeg(ffmpeg, args, signal))
}

/** FFmpeg's arguments to mix all tracks of the input into a WAV. */
function mixInto(output: string, input: string[], sound: Sound, inFileTime: boolean): string[] {
  const { tracks, startSec, lengthSec } = sound
  // In some formats, FFmpeg closes a longer gap.
  const longestGap = String(Math.max(10, Math.ceil(lengthSec)))
  const options = ['-loglevel', 'verbose', '-nostats', '-dts_delta_threshold', longestGap]
  const inputs = tracks.flatMap(() => ['-itsoffset', String(startSec), ...input])
  // Mostly damaged sound is no reason to give up the rest.
  const filter = ['-filter_complex', mixOfTracks(tracks, inFileTime), '-max_error_rate', '1']
  const wav = ['-vn', ...SPEECH_FORMAT_ARGS, '-c:a', 'pcm_s16le', '-y', output]
  return [...options, ...inputs, ...filter, ...wav]
}

async function decode(request: DecodeRequest, file: fs.promises.FileHandle): Promise<DecodedMedia> {
  const { source, output, signal } = request
  const ffmpeg = requireFfmpeg(request.ffmpegPath)
  const input = ['-format_whitelist', SELF_CONTAINED, ...NAME_FEW_CHANNELS, '-i', source]
  let isBroken = false
  const sound = await describe(ffmpeg, input, signal).catch((error) => {
    if (!(error instanceof FfmpegExitError && BROKEN_HEADER.test(error.report))) throw error
    isBroken = true
    input.unshift(...READ_HEADERS_LATE)
    return describe(ffmpeg, input, signal)
  })
  if (sound.tracks.length === 0) throw new Error(NO_SOUND)

  const mix = (inFileTime: boolean) =>
    runFfmpeg(ffmpeg, mixInto(output, input, sound, inFileTime), signal).catch((error) => {
      if (error instanceof FfmpegExitError && GAVE_UP.test(error.report)) return error.report
      throw error
    })
  let report = await mix(true)
  if (hasRestarted(report, sound.tracks)) report = await mix(false)

  const soundSec = wavDurationSec(output)
  if (soundSec === null) throw new Error(NO_SOUND)
  const endedEarly =
    isBroken ||
    ENDED_EARLY.test(report) ||
    GAVE_UP.test(report) ||
    (sound.isSoundLength && sound.lengthSec - soundSec > LENGTH_SLACK_SEC) ||
    // A file that can no longer be read has lost its drive.
    (await isCutOff(file).catch(() => true))
  return { endedEarly }
}

/** Mixes all the sound of an audio or video file into a WAV that the speech workers read. */
export async function decodeMediaToWav(request: DecodeRequest): Promise<DecodedMedia> {
  const file = await openLocalFile(request.source)
  try {
    return await decode(request, file)
  } catch (error) {
    await fs.promises.rm(request.output, { force: true })
    throw error
  } finally {
    await file.close()
  }
}

/** Removes what an interrupted run has decoded. The user still has the source files. */
export async function clearImports({
  temp,
  formerTemp = temp,
}: Pick<Paths, 'temp' | 'formerTemp'>): Promise<void> {
  for (const folder of [temp(), formerTemp()]) {
    await fs.promises
      .rm(importsTempDir(folder), { recursive: true, force: true })
      .catch((error) => console.error(`Kelo: could not clear old imports (${errorCode(error)})`))
  }
}
