import { execFileSync } from 'node:child_process'
import path from 'node:path'
import { requireFfmpeg } from '../../src/main/audio/ffmpeg.ts'
import { findFfmpeg } from '../../src/main/shell/findFfmpeg.ts'

/** The FFmpeg that Kelo itself would use in this checkout. */
export function testFfmpeg(): string {
  return requireFfmpeg(
    findFfmpeg({
      isPackaged: false,
      mainCode: path.join(import.meta.dirname, '../../out/main'),
    }),
  )
}

function ffmpeg(args: string[], input?: Uint8Array): Buffer {
  const options = { input, maxBuffer: Number.POSITIVE_INFINITY }
  return execFileSync(testFfmpeg(), ['-v', 'error', '-y', ...args], options)
}

/**
 * A WAV as the page's recorder delivers it: Opus at 48 kHz in a streamed WebM. `gaps` holds how
 * many seconds long the device delivered nothing, by the second of the WAV that came next.
 */
export function opusTrack(wav: Uint8Array, gaps: Record<number, number> = {}): Uint8Array {
  // FFmpeg's versions differ in the unit here, but a packet lasts 20 ms, unless it is the last one.
  // The first packets bear a time just before the start.
  const second = '(50*ld(0))'
  const later = Object.entries(gaps).map(
    ([at, gap]) => `+gt(TS+${second}/10,${at}*${second})*${gap}*${second}`,
  )
  const times = ['-bsf:a', `setts=ts='0*st(0,max(ld(0),DURATION))+TS${later.join('')}'`]
  const args = ['-i', 'pipe:', '-ar', '48000', '-c:a', 'libopus', ...times]
  return ffmpeg([...args, '-f', 'webm', 'pipe:'], wav)
}

/** Writes `wav`, or what FFmpeg's options make of it, in the format that the name asks for. */
export function writeMedia(file: string, wav: Uint8Array, options: string[] = []): string {
  ffmpeg(['-i', 'pipe:', ...options, file], wav)
  return file
}

/** Writes a tiny video in the format that the name asks for; without `wav` it has no sound. */
export function writeVideo(file: string, wav?: Uint8Array, options: string[] = []): string {
  const sound = wav ? ['-i', 'pipe:'] : []
  const picture = ['-f', 'lavfi', '-i', 'color=size=16x16:duration=1']
  ffmpeg([...picture, ...sound, ...options, file], wav)
  return file
}
