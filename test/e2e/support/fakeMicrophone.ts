import path from 'node:path'
import { cachedFolder } from '../../support/cachedFolder.ts'
import { SAMPLE_SCRIPT, writeSpeechWav } from '../../support/generatedModels/speechWav.ts'

const FILE = 'microphone.wav'
const SOURCES = ['speechWav.ts', 'tones.ts'].map((name) =>
  path.join(import.meta.dirname, '../../support/generatedModels', name),
)

/** Chromium's arguments for a microphone that says `SAMPLE_SCRIPT` each time that it is opened. */
export function fakeMicrophoneArguments(): string[] {
  // Chromium loops the file, so a long silence follows the words.
  const folder = cachedFolder('microphone', SOURCES, (draft) =>
    writeSpeechWav(path.join(draft, FILE), SAMPLE_SCRIPT, { durationSec: 120 }),
  )
  return [
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    `--use-file-for-fake-audio-capture=${path.join(folder, FILE)}`,
  ]
}
