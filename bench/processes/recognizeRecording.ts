// Recognises one recording as the worker does, and prints this process's peak memory in megabytes.
// Arguments: the folder of the speech model, and the WAV.

import fs from 'node:fs'
import path from 'node:path'
import { Transcriber } from '../../src/main/asr/transcription/transcriber.ts'

const [asrDir = '', wavPath = ''] = process.argv.slice(2)
const correctionCsv = path.join(path.dirname(wavPath), 'corrections.csv')
fs.writeFileSync(correctionCsv, '')

const transcriber = new Transcriber({ asrDir, correctionCsv })
const { transcript } = await transcriber.transcribeExisting(wavPath)
if (transcript.segments.length === 0) throw new Error('Nothing was recognised')
console.log(process.resourceUsage().maxRSS / 1000)
