// Turns two tracks into a WAV as a stop does, and prints the time and the peak memory as JSON.
// Arguments: a scratch folder and the track, which stands for both sources.

import fs from 'node:fs'
import { createKeloApi } from '../../src/main/keloApi/index.ts'
import { facadeDeps } from '../../test/support/facade/profile.ts'

const [folder = '', track = ''] = process.argv.slice(2)

const kelo = createKeloApi(facadeDeps(folder))
await kelo.leftoversSettled
const peakKb = () => process.resourceUsage().maxRSS
const idleKb = peakKb()
const buffers = { system: fs.readFileSync(track), mic: fs.readFileSync(track) }

const start = performance.now()
await kelo.stops.persist(buffers)
console.log(JSON.stringify({ ms: performance.now() - start, mb: (peakKb() - idleKb) / 1000 }))
kelo.stops.discardAll()
await kelo.close()
