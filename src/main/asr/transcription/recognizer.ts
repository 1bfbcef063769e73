import { createRequire } from 'node:module'
import path from 'node:path'
import { ASR_NUM_THREADS } from '../threadBudget.ts'

/** What the recognizer heard in one window. Times are in seconds from the window's start. */
export interface RecognitionResult {
  text: string
  tokens?: string[]
  timestamps?: number[]
  durations?: number[]
  /** The indexes of the tokens that begin a word. */
  words?: number[]
}

export interface Waveform {
  samples: Float32Array
  sampleRate: number
}

interface SherpaStream {
  acceptWaveform(audio: Waveform): void
}

export interface SherpaRecognizer {
  createStream(): SherpaStream
  decode(stream: SherpaStream): void
  getResult(stream: SherpaStream): RecognitionResult
}

/** The library ships no types. */
interface Sherpa {
  OfflineRecognizer: new (config: object) => SherpaRecognizer
}

export function createRecognizer(asrDir: string): SherpaRecognizer {
  // Loaded here, so that a broken native library is an error to report and not a dead worker.
  const require = createRequire(import.meta.url)
  const { OfflineRecognizer }: Sherpa = require('sherpa-onnx-node')

  return new OfflineRecognizer({
    modelConfig: {
      transducer: {
        encoder: path.join(asrDir, 'encoder.int8.onnx'),
        decoder: path.join(asrDir, 'decoder.int8.onnx'),
        joiner: path.join(asrDir, 'joiner.int8.onnx'),
      },
      tokens: path.join(asrDir, 'tokens.txt'),
      modelType: 'nemo_transducer',
      numThreads: ASR_NUM_THREADS,
      debug: 0,
    },
  })
}
