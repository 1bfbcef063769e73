import { type ChildProcess, spawn } from 'node:child_process'
import readline from 'node:readline'
import { WORKER_CANCELLED_MSG } from '@kelo/shared-types'

export const SAMPLE_RATE = 16_000
/** The one format that recognition and diarization read. */
export const SPEECH_FORMAT_ARGS = ['-ar', String(SAMPLE_RATE), '-ac', '1']

/** The filter that adds up sounds, given by their labels. Each keeps its level. */
export const mixOf = (labels: readonly string[]) =>
  `[${labels.join('][')}]amix=inputs=${labels.length}:normalize=0`

const ERROR_MESSAGE_CHARS = 500
const REPORT_CHARS = 1_000_000
/** The user reads this output on the error card, where FFmpeg's banner would bury the reason. */
const ERRORS_ONLY = ['-loglevel', 'error']

/** On a full disk the end of a file may be missing, which FFmpeg mentions and calls a success. */
const END_IS_LOST = /^(\[.*\] )?Error (writing trailer|closing file)/m

function endOf(report: string): string {
  return report.length > ERROR_MESSAGE_CHARS ? `…${report.slice(-ERROR_MESSAGE_CHARS)}` : report
}

/** FFmpeg ran and gave up on its input, as opposed to not starting at all. */
export class FfmpegExitError extends Error {
  readonly report: string

  constructor(code: number | null, report: string) {
    super(`ffmpeg exited ${code}: ${endOf(report)}`)
    this.report = report
  }
}

const running = new Set<ChildProcess>()
// On its own it would go on after a quit, and write for as long as its input lasts.
process.on('exit', () => {
  for (const child of running) child.kill('SIGKILL')
})

export function requireFfmpeg(ffmpegPath: string | undefined): string {
  if (!ffmpegPath) throw new Error('FFmpeg executable not found')
  return ffmpegPath
}

/**
 * Settles only once the process has closed, so that its output file is free to be removed, and
 * resolves with the end of what FFmpeg reported.
 */
export function runFfmpeg(
  executable: string,
  args: string[],
  signal?: AbortSignal,
  onLine?: (line: string) => void,
): Promise<string> {
  if (signal?.aborted) return Promise.reject(new Error(WORKER_CANCELLED_MSG))

  return new Promise((resolve, reject) => {
    const child = spawn(executable, [...ERRORS_ONLY, ...args], {
      stdio: ['ignore', onLine ? 'pipe' : 'ignore', 'pipe'],
      windowsHide: true,
    })
    running.add(child)
    const terminate = () => child.kill('SIGKILL')
    const settle = (error?: Error) => {
      running.delete(child)
      signal?.removeEventListener('abort', terminate)
      if (error) reject(error)
      else resolve(report)
    }
    let report = ''

    signal?.addEventListener('abort', terminate)
    child.on('error', settle)
    child.on('close', (code) => {
      if (signal?.aborted) settle(new Error(WORKER_CANCELLED_MSG))
      else if (code === 0 && !END_IS_LOST.test(report)) settle()
      else settle(new FfmpegExitError(code, report))
    })
    if (onLine && child.stdout) readline.createInterface(child.stdout).on('line', onLine)
    child.stderr?.setEncoding('utf8').on('data', (text: string) => {
      report = (report + text).slice(-REPORT_CHARS)
    })
  })
}
