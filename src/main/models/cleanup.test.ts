/*
 * Runs the cleanup on real temporary folders filled with empty files, and compares recursive
 * listings, so names and places count and contents do not.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempDir } from '../../../test/support/tempDir.ts'
import { cleanupObsoleteFiles } from './cleanup.ts'
import { OBSOLETE_DIAR_REL_PATHS, OBSOLETE_PYANNOTE_DIR } from './layout.ts'

function rootWith(files: string[]): string {
  const root = tempDir()
  for (const rel of files) {
    fs.mkdirSync(path.dirname(path.join(root, rel)), { recursive: true })
    fs.writeFileSync(path.join(root, rel), '')
  }
  return root
}

const contents = (root: string) => fs.readdirSync(root, { recursive: true }).sort()

// The second path lies inside the obsolete folder itself, so `rmdir` meets a folder that is not
// empty and has to leave it there in silence.
test.each([
  path.join('diarization', 'nemotron-3-diarization', 'embed.onnx'),
  path.join(OBSOLETE_PYANNOTE_DIR, 'notes.txt'),
])('removes the earlier diarizer without a word, and keeps %s', async (other) => {
  const warn = vi.spyOn(console, 'warn')
  const root = rootWith([...OBSOLETE_DIAR_REL_PATHS, other])
  // The second pass finds the files gone already, and the third has no root at all.
  for (const folder of [root, root, path.join(root, 'missing')]) await cleanupObsoleteFiles(folder)

  // Listings include folders, so an emptied one left behind would show.
  expect(contents(root)).toEqual(contents(rootWith([other])))
  expect(warn).not.toHaveBeenCalled()
})

test('follows no link out of the root', async () => {
  const outside = rootWith(OBSOLETE_DIAR_REL_PATHS)
  const before = contents(outside)
  const root = tempDir()
  fs.symlinkSync(path.join(outside, 'diarization'), path.join(root, 'diarization'), 'junction')

  await cleanupObsoleteFiles(root)
  expect(contents(outside)).toEqual(before)
})
