// Takes one stopped recording through to its speakers, and prints this process's peak memory in
// megabytes. Arguments: the installation's folder and the WAV.

import { randomUUID } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { stoppedRecordingsDir } from '../../src/main/audio/stoppedRecordings.ts'
import { createKeloApi } from '../../src/main/keloApi/index.ts'
import { facadeDeps } from '../../test/support/facade/profile.ts'

const [home = '', recording = ''] = process.argv.slice(2)
const deps = facadeDeps(home)
const kelo = createKeloApi(deps)
// A start puts away what it finds there.
await kelo.leftoversSettled
const wavPath = path.join(stoppedRecordingsDir(deps.config.userDataDir), 'recording.wav')
fs.mkdirSync(path.dirname(wavPath), { recursive: true })
fs.renameSync(recording, wavPath)

const jobId = randomUUID()

const request = { jobId, wavPath, project: 'Альфа', elapsedSec: 0, notes: [] }
const { id } = await kelo.api.transcribe(request)
const { hasAudio, diarizationStatus } = await kelo.api.diarize(id, null, jobId)
if (!hasAudio || diarizationStatus !== 'done') throw new Error('The stop did not run to its end')
await kelo.close()
console.log(process.resourceUsage().maxRSS / 1000)
