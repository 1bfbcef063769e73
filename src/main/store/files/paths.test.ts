import path from 'node:path'
import { expect, test } from 'vitest'
import { meetingRelFolder, projectNameExists, slugify, slugifyUntruncated } from './paths.ts'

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
  expect(slugify(name)).toBe('платформа-хранения-и-поиска-материалов-84bbdbbe')
  expect(slugify(`${name} 2`)).not.toBe(slugify(name))
  expect(slugify('𝐚'.repeat(30)).isWellFormed()).toBe(true)
})

test('names a meeting folder by project, month, date, title and id', () => {
  expect(meetingRelFolder('Релиз', '2026-08-14', 'Синк 1:1', 'm1')).toBe(
    path.join('релиз', '2026-08', '2026-08-14_синк-11_m1'),
  )
  expect(meetingRelFolder('..', '2026-08-14', '?', '/')).toBe(
    path.join('bez-proekta', '2026-08', '2026-08-14_vstrecha_id'),
  )
})

test.each([
  ['Релиз', '  РЕЛИЗ ', true],
  ['проект 1', 'Проект  1', true],
  ['***', '???', true],
  ['CON', 'con-res', true],
  ['Релиз', 'Релиз 2', false],
])('project %j collides with %j: %s', (existing, name, collides) => {
  expect(projectNameExists([existing], name)).toBe(collides)
})
