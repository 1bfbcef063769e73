// An hour of two tracks from the Stop button to the stored transcript, beside the bare tools.

import { createRequire } from 'node:module'
import path from 'node:path'
import { createRecognizer } from '../src/main/asr/transcription/recognizer.ts'
import { SPEECH_FORMAT_ARGS } from '../src/main/audio/ffmpeg.ts'
import { MODEL_LAYOUT } from '../src/main/models/layout.ts'
import { storedMeetings } from '../test/e2e/support/meetings.ts'
import { generatedModelsDir } from '../test/support/generatedModels/modelsFolder.ts'
import { withApplication } from './application/application.ts'
import {
  ffmpeg,
  recordFrom,
  startRecording,
  stopRecording,
  untilSpeakers,
  writeTrack,
} from './application/recording.ts'
import { type Benchmark, elapsedMs } from './harness.ts'

const HOUR_SEC = 3600
const WINDOW_SEC = 30

const sherpa: { readWave(file: string): { samples: Float32Array; sampleRate: number } } =
  createRequire(import.meta.url)('sherpa-onnx-node')

function mixAndRecognize(track: string, wav: string): void {
  const mix = ['-filter_complex', 'amix=inputs=2:normalize=0']
  ffmpeg(['-i', track, '-i', track, ...mix, ...SPEECH_FORMAT_ARGS, wav])

  const recognizer = createRecognizer(path.join(generatedModelsDir(), MODEL_LAYOUT.asr.dir))
  const { samples, sampleRate } = sherpa.readWave(wav)
  const windowLength = WINDOW_SEC * sampleRate
  for (let end = windowLength; end <= samples.length; end += windowLength) {
    const stream = recognizer.createStream()
    stream.acceptWaveform({ samples: samples.subarray(end - windowLength, end), sampleRate })
    recognizer.decode(stream)
    recognizer.getResult(stream)
  }
}

const benchmark: Benchmark = () =>
  withApplication({ meetings: 0 }, async ({ page, kelo }) => {
    const track = writeTrack(kelo.scratch('hour.webm'), HOUR_SEC)
    const { bridge, quit } = await kelo.launch()
    await recordFrom(page, track)
    await startRecording(page)
    const value = await elapsedMs(() => stopRecording(page))

    await untilSpeakers(page)
    const [meeting] = await storedMeetings({ bridge })
    if (meeting?.durationMin !== 60 || meeting.segments.length === 0) {
      throw new Error('The hour was not transcribed')
    }
    await quit()

    const bare = await elapsedMs(() => mixAndRecognize(track, kelo.scratch('hour.wav')))
    return [
      {
        name: 'From Stop to the stored transcript, an hour of two tracks',
        unit: 'ms',
        value,
        baseline: { name: 'bare FFmpeg and recognizer', value: bare },
        expectedAtMost: 1.25,
      },
    ]
  })

export default benchmark
