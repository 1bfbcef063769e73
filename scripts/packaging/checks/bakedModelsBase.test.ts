/*
 * Packs small made-up apps into real asar archives and runs the reader and the check on them
 * together, so that the offsets in the header are tested as well.
 */
import fs from 'node:fs'
import path from 'node:path'
import { createPackageWithOptions } from '@electron/asar'
import { expect, test } from 'vitest'
import { type Files, writeFiles } from '../../../test/support/release/binaries.ts'
import { tempDir } from '../../../test/support/tempDir.ts'
import { checkBakedModelsBase, readArchiveAppCode } from './bakedModelsBase.ts'

const BASE = 'https://get.example.com/models'

/**
 * `changes` are laid over a bundle that would pass, so each case differs from a good one only in
 * the files it names; `undefined` removes a file.
 */
async function judge(changes: Files) {
  const files = { 'out/main/index.js': `const base = "${BASE}"`, ...changes }
  const archive = path.join(tempDir(), 'app.asar')
  await createPackageWithOptions(writeFiles(tempDir(), files), archive, { unpack: 'worker.js' })
  return checkBakedModelsBase(readArchiveAppCode(fs.readFileSync(archive)), BASE)
}

test.each<[Files, RegExp]>([
  [{ 'out/main/index.js': 'const base = ""' }, /is not baked/],
  [{ 'out/main/chunks/deep.js': 'fetch("https://huggingface.co")' }, /host: huggingface.co$/],
  [{ 'out/bridge/index.cjs': 'fonts.gstatic.com' }, /host: fonts.gstatic.com$/],
  [{ 'out/renderer/index.html': '<link href="//fonts.googleapis.com">' }, /host: fonts.googleapis/],
])('refuses %j', async (files, reason) => {
  expect(await judge(files)).toMatch(reason)
})

test('only our own code inside the archive is read', async () => {
  // Each is skipped for its own reason: the first lies outside `out`, the second has no code
  // extension, and the third is marked as unpacked.
  const elsewhere = ['node_modules/hub/index.js', 'out/renderer/logo.svg', 'out/main/worker.js']

  const reason = await judge(Object.fromEntries(elsewhere.map((file) => [file, 'huggingface.co'])))

  expect(reason).toBeUndefined()
  await expect(judge({ 'out/main/index.js': undefined, 'a.js': '' })).rejects.toThrow('no out/main')
})
