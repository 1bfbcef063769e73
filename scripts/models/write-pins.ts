// Pins the model files of a folder as those that the application is built to accept:
// npm run models:pins [-- FOLDER --out FILE --asr REVISION --diar REVISION --embedding REVISION]

import path from 'node:path'
import { parseArgs } from 'node:util'
import { MODEL_LAYOUT, MODEL_NAMES, perModel } from '../../src/main/models/layout.ts'
import { parsePins } from '../../src/main/models/pins.ts'
import { MODELS_DIR, measureFile, pinsInForce, writePinsFile } from './folder.ts'

const BUILT_IN_PINS_FILE = path.join(import.meta.dirname, '../../src/main/models/pins.json')

const text = { type: 'string' } as const
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { out: text, ...perModel(() => text) },
})
const [root = MODELS_DIR] = positionals
const out = values.out ?? BUILT_IN_PINS_FILE

const pins = pinsInForce(root)
for (const model of MODEL_NAMES) {
  const pin = pins[model]
  for (const [name, known] of Object.entries(pin.files)) {
    const found = await measureFile(path.join(root, MODEL_LAYOUT[model].dir, name))
    // A file does not say where it came from; a known revision holds for the known content only.
    if (found.sha256 !== known.sha256) pin.revision = null
    pin.files[name] = found
  }
  pin.revision = values[model] ?? pin.revision
  if (pin.revision === null) console.warn(`Kelo: no revision is known; give it with --${model}`)
}

await writePinsFile(out, parsePins(pins))
console.log(`Kelo: wrote ${out}`)
