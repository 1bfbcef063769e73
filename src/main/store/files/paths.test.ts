/*
 * Checks how names typed by people become folder names, alone and beside folders already taken.
 */
import path from 'node:path'
import { expect, test } from 'vitest'
import { freeProjectFolder, meetingRelFolder, slugify, slugifyUntruncated } from './paths.ts'

// Windows reserves names such as CON and LPT9 in any case, but not com0 or console.
test.each([
  ['Релиз Q3', 'релиз-q3'],
  ['Планёрка. ', 'планёрка'],
  ['../a/b\\c:*?_', 'abc'],
  ['  --x - y--  ', 'x-y'],
  ['CON.', 'con-res'],
  ['Lpt9', 'lpt9-res'],
  ['com0', 'com0'],
  ['console', 'console'],
  ['***', ''],
])('slugs %j as %j', (name, slug) => {
  expect(slugify(name)).toBe(slug)
})

test('caps a long name with a hash that keeps similar names apart', () => {
  const name = 'Платформа хранения и поиска материалов рабочих встреч команды разработки'
  expect(slugifyUntruncated(name)).toHaveLength(72)
  // 38 characters of whole words, a hyphen and 8 of the hash make 47.
  expect(slugify(name)).toBe('платформа-хранения-и-поиска-материалов-84bbdbbe')
  expect(slugify(`${name} 2`)).not.toBe(slugify(name))
  // Each letter takes two UTF-16 units, and a cut between them would leave half a letter.
  expect(slugify('𝐚'.repeat(30)).isWellFormed()).toBe(true)
})

test('names a meeting folder by project, month, date, title and id', () => {
  expect(meetingRelFolder('Релиз', '2026-08-14', 'Синк 1:1', 'm1')).toBe(
    path.join('релиз', '2026-08', '2026-08-14_синк-11_m1'),
  )
  // Nothing of these names survives, so each part falls back to a fixed word.
  expect(meetingRelFolder('..', '2026-08-14', '?', '/')).toBe(
    path.join('bez-proekta', '2026-08', '2026-08-14_vstrecha_id'),
  )
})

// C# also slugs to c, and c-2 is taken, which leaves c-3.
test.each([
  ['C', [], 'c'],
  ['C#', ['C', 'c-2', 'Релиз'], 'c-3'],
  ['***', ['???'], 'bez-proekta-2'],
  ['con-res', ['CON'], 'con-res-2'],
])('the folder of a project %j beside those of %j is %s', (name, taken, folder) => {
  expect(freeProjectFolder(name, taken)).toBe(folder)
  expect(slugify(folder)).toBe(folder)
})
