import { mixOf, runFfmpeg, SAMPLE_RATE } from './ffmpeg.ts'

export interface Track {
  file: string
  /** When the track's own time begins. */
  startSec: number
}

/** In seconds. */
interface Span {
  start: number
  end: number
}

/** Packets of unbroken sound lie closer than this, however unevenly they were stamped. */
const MIN_GAP_SEC = 0.3

// By default FFmpeg moves a track's first sound to its start, and distrusts a gap of a weekend.
const TRUST_TIMES = ['-copyts', '-dts_error_threshold', '1000000000']

// Silence goes into the gaps. Clocks that drift apart are evened out by at most a thousandth, which
// nobody hears, where a jump would cut into a word.
const FILL_GAPS = `aresample=${SAMPLE_RATE}:first_pts=0:async=${SAMPLE_RATE / 1000}:min_comp=0.05:min_hard_comp=${MIN_GAP_SEC}`

/** By how much the page's clock may trail the tracks. */
const CLOCK_SLACK_SEC = 2

const read = ({ file, startSec }: Track) => ['-itsoffset', String(startSec), '-i', file]

/** The stretches in which a track holds sound. */
async function soundIn(ffmpeg: string, track: Track): Promise<Span[]> {
  const spans: Span[] = []
  let ticksPerSec = 1
  const args = [...TRUST_TIMES, ...read(track), '-c', 'copy', '-f', 'framecrc', '-']
  await runFfmpeg(ffmpeg, args, undefined, (line) => {
    // "#tb 0: 1/1000" comes first, and then for each packet "0, dts, pts, duration, size, checksum".
    if (line.startsWith('#tb')) ticksPerSec = Number(line.split('/')[1])
    if (line.startsWith('#')) return
    const [, , start = 0, length = 0] = line.split(',').map((ticks) => Number(ticks) / ticksPerSec)
    const last = spans.at(-1)
    if (last && start - last.end < MIN_GAP_SEC) last.end = start + length
    else spans.push({ start, end: start + length })
  })
  return spans
}

/**
 * Takes out the stretches in which no track holds sound: the computer was asleep. If it was awake all
 * that time, it had lost the microphone, and there was nothing to hear.
 */
function skipSleep(spans: Span[], awakeSec: number): string {
  const skips: string[] = []
  if (spans.every((span) => span.end <= awakeSec + CLOCK_SLACK_SEC)) return 'anull'
  let end = 0
  for (const span of spans.sort((a, b) => a.start - b.start)) {
    const gap = span.start - end
    if (gap >= MIN_GAP_SEC) skips.push(`-gt(T,${end + gap / 2})*${gap}/TB`)
    end = Math.max(end, span.end)
  }
  return `asetpts='PTS${skips.join('')}'`
}

/** FFmpeg's arguments to mix tracks so that each sound keeps its place beside the others'. */
export async function mixInTime(
  ffmpeg: string,
  tracks: Track[],
  awakeSec: number,
): Promise<string[]> {
  const sound = await Promise.all(tracks.map((track) => soundIn(ffmpeg, track)))
  const placed = `${skipSleep(sound.flat(), awakeSec)},${FILL_GAPS}`
  const chains = tracks.map((_, index) => `[${index}]${placed}[t${index}];`)
  const filter = chains.join('') + mixOf(tracks.map((_, index) => `t${index}`))
  return [...TRUST_TIMES, ...tracks.flatMap(read), '-filter_complex', filter]
}
