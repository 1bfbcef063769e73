// Turns two tracks into a WAV as a stop does, and prints the time and the peak memory as JSON.
// Arguments: a scratch folder and the track, which stands for both sources.

import fs from 'node:fs'
import { openRecordings } from '../../src/main/audio/recordingSession.ts'
import { createUnsavedRecordings } from '../../src/main/audio/unsavedRecordings.ts'
import { testFfmpeg } from '../../test/support/media.ts'

const [folder = '', track = ''] = process.argv.slice(2)

const { session } = openRecordings({
  tempDir: folder,
  ffmpegPath: testFfmpeg(),
  unsavedRecordings: createUnsavedRecordings(folder),
})
const peakKb = () => process.resourceUsage().maxRSS
const idleKb = peakKb()
const buffers = { system: fs.readFileSync(track), mic: fs.readFileSync(track) }

const start = performance.now()
await session.persist(buffers)
console.log(JSON.stringify({ ms: performance.now() - start, mb: (peakKb() - idleKb) / 1000 }))
