/*
 * Checks how environment, build values and packaging combine into the model settings, and when a
 * pins file is passed over or refused. The second test writes real files into a temporary folder.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempDir } from '../../../test/support/tempDir.ts'
import { builtInPins, readPinsFile } from './pins.ts'
import { resolveModelSettings } from './settings.ts'

const bakedBase = 'https://models.example.com/'
const env = { KELO_MODELS_BASE_URL: 'https://other.example.com//', KELO_MODELS_DIR: 'ready' }

test.each([
  [env, true, { modelsBase: 'https://models.example.com', overrideDir: 'ready' }],
  [
    env,
    false,
    {
      modelsBase: 'https://other.example.com',
      overrideDir: 'ready',
      pinsFile: path.join('ready', 'pins.json'),
    },
  ],
  [
    { KELO_MODELS_BASE_URL: '', KELO_MODELS_DIR: '' },
    false,
    { modelsBase: 'https://models.example.com' },
  ],
])('reads %o, packaged: %s', (env, isPackaged, settings) => {
  // `toEqual` ignores keys whose value is undefined, so a row leaves out `overrideDir` or
  // `pinsFile` where none is expected.
  expect(resolveModelSettings({ env, bakedBase, isPackaged })).toEqual(settings)
})

test('passes over a missing pins file, but refuses one that names a branch or another file', () => {
  const file = path.join(tempDir(), 'pins.json')
  expect(readPinsFile(file)).toBeNull()

  const pins = builtInPins()
  // Size and null digest are valid in themselves, so only the file name can cause the refusal.
  const stranger = { '../../settings.json': { bytes: 1, sha256: null } }
  // Each change is laid over valid built-in pins, which isolates its effect.
  for (const change of [{ revision: 'main' }, { files: { ...pins.asr.files, ...stranger } }]) {
    fs.writeFileSync(file, JSON.stringify({ ...pins, asr: { ...pins.asr, ...change } }))
    expect(() => readPinsFile(file)).toThrow('cannot be read')
  }
})
