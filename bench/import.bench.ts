/*
 * Compares importing a minute of compressed speech with one direct FFmpeg conversion of the same
 * file, so that the ratio shows what the import adds.
 */
import path from 'node:path'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { decodeMediaToWav } from '../src/main/audio/decodeMedia.ts'
import { runFfmpeg, SPEECH_FORMAT_ARGS } from '../src/main/audio/ffmpeg.ts'
import { SAMPLE_SCRIPT, speechWav } from '../test/support/generatedModels/speechWav.ts'
import { testFfmpeg, writeMedia } from '../test/support/media.ts'
import { type Benchmark, medianMs } from './harness.ts'

const benchmark: Benchmark = async () => {
  using scratch = scratchFolder('kelo-bench-')
  const ffmpegPath = testFfmpeg()
  const wav = speechWav(SAMPLE_SCRIPT, { durationSec: 60 })
  const source = writeMedia(path.join(scratch.path, 'call.m4a'), wav)
  const output = path.join(scratch.path, 'call.wav')
  // The same source, speech format and output as the import. The file is already there by then, so
  // `-y` is needed for FFmpeg to overwrite it.
  const bare = ['-i', source, ...SPEECH_FORMAT_ARGS, '-y', output]
  // The two medians are awaited one after the other, so the runs never compete for the processor
  // or the output file.
  return [
    {
      // FFmpeg starts twice, which takes a Linux system's far longer than the one that ships.
      name: 'Import a minute, up to the WAV',
      unit: 'ms',
      value: await medianMs(() => decodeMediaToWav({ ffmpegPath, source, output })),
      baseline: { name: 'bare FFmpeg', value: await medianMs(() => runFfmpeg(ffmpegPath, bare)) },
      expectedAtMost: 2.5,
    },
  ]
}

export default benchmark
