import { expect, test } from 'vitest'
import manifest from '../../../package.json' with { type: 'json' }
import { CHANGELOG, CHANGELOG_GROUPS } from './changelog.ts'

test('runs from the current version back to the first release', () => {
  const versions = CHANGELOG.map((release) => release.version)
  const dates = CHANGELOG.map((release) => release.date)
  const newestFirst = (a: string, b: string) => b.localeCompare(a, 'en', { numeric: true })

  expect(versions[0]).toBe(manifest.version)
  expect(versions).toEqual([...new Set(versions)].sort(newestFirst))
  expect(dates).toEqual(dates.toSorted(newestFirst))
  expect(CHANGELOG.at(-1)).toMatchObject({ version: '1.0.0', date: '2026-09-15' })
})

test.each(CHANGELOG)('release $version has the same items in both languages', (release) => {
  const groups = CHANGELOG_GROUPS.flatMap((group) => release[group] ?? [])
  expect(groups).not.toHaveLength(0)
  for (const { ru, en } of groups) {
    expect(ru).not.toHaveLength(0)
    expect(en).toHaveLength(ru.length)
    expect([...ru, ...en].filter((item) => !item.trim())).toEqual([])
  }
})
