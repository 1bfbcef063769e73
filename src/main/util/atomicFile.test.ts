/*
 * Checks on real files that a target holds either its old or its new text, and that no temporary
 * file of ours stays beside it, whether the write, the rename or an earlier run broke off.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempDir } from '../../../test/support/tempDir.ts'
import { replaceFile, writeFileAtomic, writeFileAtomicSync } from './atomicFile.ts'

function existingFile() {
  const folder = tempDir()
  const file = path.join(folder, 'meeting.md')
  fs.writeFileSync(file, 'old')
  return { folder, file }
}

test('a write that breaks off leaves the old file whole and nothing beside it', async () => {
  const { folder, file } = existingFile()

  const writing = replaceFile(file, async (tempPath) => {
    fs.writeFileSync(tempPath, 'half of the n')
    throw new Error('disk full')
  })

  await expect(writing).rejects.toThrow('disk full')
  expect(fs.readFileSync(file, 'utf8')).toBe('old')
  expect(fs.readdirSync(folder)).toEqual(['meeting.md'])
})

test("clears its own leftovers, and neither follows nor deletes a user's file", async () => {
  const { folder, file } = existingFile()
  const other = path.join(tempDir(), 'other')
  fs.writeFileSync(other, 'untouched')
  // Lacks the 16 hexadecimal digits of our own temporary names, so it must survive. Writing
  // through it would change `other`.
  fs.symlinkSync(other, `${file}.tmp`)

  for (const write of [writeFileAtomic, writeFileAtomicSync]) {
    fs.writeFileSync(`${file}.0123456789abcdef.tmp`, 'half')
    await write(file, 'new')
    expect(fs.readdirSync(folder)).toEqual(['meeting.md', 'meeting.md.tmp'])
  }
  expect(fs.readFileSync(other, 'utf8')).toBe('untouched')
})

// Three attempts are made: two failures leave one for the real rename, three use them up. `ENOENT`
// is not retried, so a single failure is final.
test.each([
  ['EBUSY', 2, 'new'],
  ['EBUSY', 3, 'old'],
  ['ENOENT', 1, 'old'],
])('after a rename fails with %s %i times, the file reads "%s"', async (code, times, text) => {
  const { folder, file } = existingFile()
  const rename = vi.spyOn(fs.promises, 'rename')
  for (let i = 0; i < times; i += 1)
    rename.mockRejectedValueOnce(Object.assign(new Error(), { code }))

  const [outcome] = await Promise.allSettled([writeFileAtomic(file, 'new')])

  expect(outcome.status).toBe(text === 'new' ? 'fulfilled' : 'rejected')
  expect(fs.readFileSync(file, 'utf8')).toBe(text)
  expect(fs.readdirSync(folder)).toEqual(['meeting.md'])
})
