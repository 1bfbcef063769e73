// Speaks the demo meeting's paragraphs with espeak-ng, each at its timecode. The result is a
// placeholder for a real recording.

import { execFileSync } from 'node:child_process'
import fs from 'node:fs'
import path from 'node:path'
import { buildDemoMeeting } from '../../src/shared/demo/demoMeeting.ts'
import { DEMO_NARRATION_CUES } from '../../src/shared/demo/narration.ts'

/**
 * The path starts from the script's own folder, so the result lands in the same place whatever the
 * working directory is.
 */
const OUTPUT = path.join(import.meta.dirname, '../../resources/demo/demo-intro.wav')
const WORDS_PER_MINUTE = 155
const SAMPLE_RATE = 16_000
/**
 * One second of mono s16le is 16,000 samples of two bytes, 32,000 bytes, which lets a buffer's
 * length stand for its duration.
 */
const BYTES_PER_SECOND = SAMPLE_RATE * 2
const RAW_PCM = ['-f', 's16le', '-ar', String(SAMPLE_RATE), '-ac', '1']

function run(program: string, args: string[], input: string | Buffer): Buffer {
  // A minute of this audio is 1.92 MB, more than the buffer Node allows by default.
  return execFileSync(program, args, { input, maxBuffer: Number.POSITIVE_INFINITY })
}

function speak(text: string): Buffer {
  const wav = run('espeak-ng', ['-v', 'ru', '-s', String(WORDS_PER_MINUTE), '--stdout'], text)
  return run('ffmpeg', ['-v', 'error', '-i', '-', ...RAW_PCM, '-'], wav)
}

const { segments, durationMin } = buildDemoMeeting()
/**
 * The meeting's end closes the list, so the last paragraph has a slot too. Cues and segments are
 * paired by position.
 */
const starts = [...DEMO_NARRATION_CUES.map((cue) => cue.startSec), durationMin * 60]

const paragraphs = segments.map(({ tc, text }, index) => {
  const slotSeconds = (starts[index + 1] ?? 0) - (starts[index] ?? 0)
  const speech = speak(text)
  const seconds = speech.length / BYTES_PER_SECOND
  console.log(`${tc}  ${seconds.toFixed(1)} s of ${slotSeconds} s`)
  if (seconds > slotSeconds) throw new Error(`The paragraph at ${tc} runs into the next one`)
  // Zero bytes are silence in signed PCM, so padding to the slot's length makes the next paragraph
  // begin on its cue.
  return Buffer.concat([speech], slotSeconds * BYTES_PER_SECOND)
})

fs.mkdirSync(path.dirname(OUTPUT), { recursive: true })
run(
  'ffmpeg',
  ['-v', 'error', '-y', ...RAW_PCM, '-i', '-', '-bitexact', OUTPUT],
  Buffer.concat(paragraphs),
)
