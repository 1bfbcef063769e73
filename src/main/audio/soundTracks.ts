import { mixOf, SAMPLE_RATE } from './ffmpeg.ts'

/** One of the sound tracks in a media file. */
interface SoundTrack {
  index: number
  isMono: boolean
  /** How many channels there are, if nothing is known of where they belong, or else 0. */
  unnamed: number
}

export interface Sound {
  /** Those that FFmpeg can decode. */
  tracks: SoundTrack[]
  /** How long nothing is heard or seen at first. FFmpeg would leave that out. */
  startSec: number
  /** How long the file says that it is, or 0. */
  lengthSec: number
  /** Whether that is no guess, nor perhaps its picture's length. */
  isSoundLength: boolean
}

const TRACK = /^ +Stream #0:(\d+)\S*: Audio: (?!none|ac4|mpegh)(.*)/gm
const PICTURE = /^ +Stream #0:\d+\S*: Video: (?!.*\(attached pic\))/m
/** In these formats, a piece of a longer recording begins at the time at which the last one ended. */
const RUNNING_CLOCK = /^Input #0, (flv|mpeg|mpegts), /m
const DURATION = /^ {2}Duration: (\d+):(\d+):([\d.]+)(?:, start: ([\d.]+))?/m

/** Reads what FFmpeg says of its input. There is no FFprobe beside the FFmpeg that ships. */
export function readSound(report: string): Sound {
  const tracks = [...report.matchAll(TRACK)].map(([, index, format = '']) => ({
    index: Number(index),
    isMono: /, (mono|1 channels)\b/.test(format),
    unnamed: Number(/, (\d+) channels\b/.exec(format)?.[1] ?? 0),
  }))
  const [, hours, minutes, seconds, start] = DURATION.exec(report) ?? []
  const lengthSec = (Number(hours) * 60 + Number(minutes)) * 60 + Number(seconds) || 0
  return {
    tracks,
    startSec: RUNNING_CLOCK.test(report) ? 0 : Number(start ?? 0),
    lengthSec,
    isSoundLength: !PICTURE.test(report) && !report.includes('Estimating duration'),
  }
}

/**
 * In a recorder's file of six channels the fourth is a person, though it passes for a subwoofer.
 */
const RESAMPLE = `aresample=${SAMPLE_RATE}:lfe_mix_level=1`

/**
 * Fills the gaps in a track, and what comes before it, so that its times are the file's. Following
 * times that merely tremble would cut into words.
 */
const IN_FILE_TIME = ':async=1:min_hard_comp=0.3:first_pts=0'

/** Sounds that lie a part of a half turn apart cannot cancel each other out. */
const turned = (part: number) => `aphaseshift=${part}:order=4`

/**
 * At these weights, a voice in both channels is as loud as in each. The filters take half as long in
 * large pieces.
 */
const toMono = (id: string, turn: number) =>
  `:ochl=stereo,asetnsamples=4096:p=0,channelsplit[${id}l][${id}r];` +
  `[${id}l]${turned(turn)}[${id}x];[${id}r]${turned(turn + 0.5)}[${id}y];` +
  `[${id}x][${id}y]amix=weights=0.7 0.7:normalize=0`

/** FFmpeg cannot mix a field recorder's ten microphones unless it is told how. */
const sumOf = (channels: number) =>
  `pan=mono|c0=${Array.from({ length: channels }, (_, index) => `c${index}`).join('+')},`

/**
 * Whether a track changed its format on the way, say from mono to stereo. Its filter then began
 * anew, and put all the time that had passed before the rest of the sound once more.
 */
export function hasRestarted(report: string, tracks: readonly SoundTrack[]): boolean {
  const starts = report.match(/\[Parsed_aresample_\d+ @ \w+\] ch:/g) ?? []
  return starts.length > tracks.length
}

/** A filter that adds up the tracks. Each is read from an input of its own. */
export function mixOfTracks(tracks: readonly SoundTrack[], inFileTime: boolean): string {
  const resample = `${RESAMPLE}${inFileTime ? IN_FILE_TIME : ''}`
  const isAlone = tracks.length === 1
  const chains = tracks.map(({ index, isMono, unnamed }, input) => {
    const sum = unnamed > 2 ? sumOf(unnamed) : ''
    const turn = input / tracks.length / 2
    // As far as a stereo track whose channels are the same.
    const beside = isAlone ? '' : `,${turned(turn + 0.25)}`
    const mono = isMono || sum ? beside : toMono(`t${input}`, turn)
    return `[${input}:${index}]${sum}${resample}${mono}[t${input}];`
  })
  return chains.join('') + mixOf(tracks.map((_, input) => `t${input}`))
}
