import fs from 'node:fs'
import { VOCABULARY, VOICE_COUNT, VOICE_SCALE, voiceBand, WORD_SCALE, wordBand } from './tones.ts'

/** One voice (0 to 7) says the words of `text`, two a second, from second `at` on. */
export interface ScriptLine {
  at: number
  voice: number
  text: string
}

interface WavOptions {
  /** By default the audio ends half a second after the last word. */
  durationSec?: number
  sampleRate?: number
}

const WORD_STEP_SEC = 0.5
const WORD_SEC = 0.32
const FADE_SEC = 0.01
const WORD_AMPLITUDE = 0.3
const VOICE_AMPLITUDE = 0.1

function spokenWords(script: readonly ScriptLine[]) {
  return script.flatMap(({ at, voice, text }) =>
    text.split(' ').map((word, position) => {
      if (!VOCABULARY.includes(word)) throw new Error(`"${word}" is not in VOCABULARY`)
      if (voice >= VOICE_COUNT) throw new Error(`There is no voice ${voice}`)
      return {
        startSec: at + position * WORD_STEP_SEC,
        wordHz: WORD_SCALE.hz(wordBand(VOCABULARY.indexOf(word))),
        voiceHz: VOICE_SCALE.hz(voiceBand(voice)),
      }
    }),
  )
}

function monoPcmWav(pcm: Int16Array, sampleRate: number): Buffer {
  const header = Buffer.alloc(44)
  header.write('RIFF', 0)
  header.writeUInt32LE(36 + pcm.byteLength, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(sampleRate, 24)
  header.writeUInt32LE(sampleRate * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(pcm.byteLength, 40)
  return Buffer.concat([header, new Uint8Array(pcm.buffer)])
}

/** A mono WAV in which the generated models hear `script`; an empty script gives silence. */
export function speechWav(script: readonly ScriptLine[], options: WavOptions = {}): Buffer {
  const words = spokenWords(script)
  const lastStartSec = Math.max(0, ...words.map((word) => word.startSec))
  const { sampleRate = 16_000, durationSec = lastStartSec + 2 * WORD_STEP_SEC } = options
  const pcm = new Int16Array(Math.round(durationSec * sampleRate))

  for (const { startSec, wordHz, voiceHz } of words) {
    const first = Math.round(startSec * sampleRate)
    for (let offset = 0; offset < WORD_SEC * sampleRate; offset += 1) {
      const time = offset / sampleRate
      const fade = Math.min(1, time / FADE_SEC, (WORD_SEC - time) / FADE_SEC)
      const sound =
        WORD_AMPLITUDE * Math.sin(2 * Math.PI * wordHz * time) +
        VOICE_AMPLITUDE * Math.sin(2 * Math.PI * voiceHz * time)
      pcm[first + offset] = (pcm[first + offset] ?? 0) + Math.round(fade * sound * 32_767)
    }
  }
  return monoPcmWav(pcm, sampleRate)
}

/** Writes `speechWav` to `file` and returns that path. */
export function writeSpeechWav(
  file: string,
  script: readonly ScriptLine[],
  options?: WavOptions,
): string {
  fs.writeFileSync(file, speechWav(script, options))
  return file
}

/** Two voices in eleven seconds. Each says enough not to be folded into the other. */
export const SAMPLE_SCRIPT: readonly ScriptLine[] = [
  { at: 1, voice: 0, text: 'привет коллеги обсудим бюджет проекта' },
  { at: 4, voice: 1, text: 'да релиз будет в пятницу' },
  { at: 7, voice: 0, text: 'хорошо нужно проверить сроки спасибо' },
]

export function writeSampleRecording(file: string): string {
  return writeSpeechWav(file, SAMPLE_SCRIPT, { durationSec: 11 })
}
