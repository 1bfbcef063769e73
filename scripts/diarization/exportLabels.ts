/*
 * Writes a table of words and predicted speakers for each recording. The words are recognised in
 * this process, the speaker turns come from a child process, and `finalWordSpeakers` joins the two
 * into one label per word. Options, output folder and recogniser are prepared once, then the
 * recordings are handled one after another. An error in one of them ends the run, and the tables
 * already written stay.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { formatNoteTc } from '@kelo/validation'
import { formatEvalTsv } from '../../src/main/asr/eval/evalTsv.ts'
import type { DiarSegment } from '../../src/main/asr/records.ts'
import { finalWordSpeakers } from '../../src/main/asr/speakers/speakerLabels.ts'
import { transcribeWithWords } from '../../src/main/asr/transcription/decode.ts'
import { createRecognizer } from '../../src/main/asr/transcription/recognizer.ts'
import { openWav } from '../../src/main/asr/wav.ts'
import { modelPaths } from '../../src/main/models/layout.ts'
import { runTool } from '../lib/commands.ts'
import { writePrivateFile } from '../lib/privateFile.ts'
import { filesAt, type Options, printRow } from './commandLine.ts'
import { prepareOutputFolder } from './outputFolder.ts'

const INSTALLED_MODELS = path.join(os.homedir(), 'Library/Application Support/kelo/models')
const CHILD = path.join(import.meta.dirname, 'diarization-eval-diarize.ts')

function readCeiling(text: string | undefined): number | null {
  if (text === undefined) return null
  // Text that is no number becomes NaN, which fails the comparison and so reaches the error, as 0
  // does.
  if (Number(text) >= 1) return Number(text)
  throw new Error(`--ceiling must be a number >= 1, got "${text}"`)
}

function diarizeInChild(diarDir: string, wav: string): DiarSegment[] {
  if (!fs.existsSync(CHILD)) throw new Error(`diarize child script not found at ${CHILD}`)
  const args = [CHILD, '--diar-dir', diarDir, '--wav', wav]
  // The child runs under the same Node executable as this process.
  const { status, stdout, stderr } = runTool(process.execPath, args)
  if (status !== 0) throw new Error(`diarization child exited ${status}: ${stderr.trim()}`)
  try {
    // The child's whole standard output is the JSON, so a single stray line printed there would
    // break the parse.
    return JSON.parse(stdout)
  } catch {
    throw new Error(`diarization child produced non-JSON stdout: ${stdout.trim().slice(0, 200)}`)
  }
}

/** Writes one file per recording, with the labels that the application's transcript would show. */
export async function exportLabels(options: Options): Promise<void> {
  const [source, destination] = [options.required('--wav'), options.required('--out')]
  const wavs = filesAt(source, '.wav')
  // This comes before the models load, so a refused folder costs no waiting.
  const out = prepareOutputFolder(destination)
  const ceiling = readCeiling(options.optional('--ceiling'))
  const models = modelPaths(path.resolve(options.optional('--models') ?? INSTALLED_MODELS))
  const diarDir = path.resolve(options.optional('--diar-dir') ?? models.diarDir)
  const recognizer = createRecognizer(models.asrDir)

  printRow('file', 'words', 'speakers', 'ms')
  for (const wav of wavs) {
    const startedAt = performance.now()
    const audio = openWav(wav)
    const { words } = await transcribeWithWords(recognizer, audio)
    // The child is given the path and opens the recording for itself, so the audio is not needed
    // beyond this point.
    audio.close()
    const labels = finalWordSpeakers(words, diarizeInChild(diarDir, wav), ceiling)
    // Labels count from 0 and the table from 1: label 1 is written as `s2`, and a word without a
    // label as `s1`. The last column stays empty for the person who corrects it.
    const rows = words.map(({ startSec, text }, idx) => ({
      idx,
      tc: formatNoteTc(startSec),
      word: text,
      predicted: `s${(labels[idx] ?? 0) + 1}`,
      correct: '',
    }))

    // A second export of the same recording replaces this file, so corrections belong in a copy
    // under another name.
    const name = `${path.parse(wav).name}.tsv`
    writePrivateFile(path.join(out, name), formatEvalTsv(rows))
    printRow(name, words.length, new Set(labels).size, Math.round(performance.now() - startedAt))
  }
}
