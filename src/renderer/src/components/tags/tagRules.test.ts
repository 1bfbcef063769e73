/*
 * Checks the tag rules as plain functions; `toBe` on an unchanged list matters, because the
 * editing hook compares lists by identity to decide whether there is a change to report.
 */
import { expect, test } from 'vitest'
import {
  distinctTagsByFrequency,
  suggestTags,
  withAddedTag,
  withRenamedTag,
  withToggledTag,
} from './tagRules.ts'

const tags = ['work', 'Найм']

test('blanks, duplicates in any case and unchanged names change nothing', () => {
  for (const typed of ['  ', ' Work ', 'найм']) expect(withAddedTag(tags, typed)).toBe(tags)
  for (const typed of ['  ', 'work ', 'НАЙМ'])
    expect(withRenamedTag(tags, 'work', typed)).toBe(tags)
})

test('a tag is added at the end, renamed in place and toggled in any case', () => {
  expect(withAddedTag(tags, ' Work2 ')).toEqual(['work', 'Найм', 'Work2'])
  expect(withRenamedTag(tags, 'work', 'Work')).toEqual(['Work', 'Найм'])
  // Both 'work' and 'WORK' go, since the filter drops each spelling that is equal in lower case.
  expect(withToggledTag(['work', 'WORK', 'a'], 'Work')).toEqual(['a'])
})

test('suggests up to eight matching tags that the meeting lacks', () => {
  const numbered = Array.from({ length: 11 }, (_, index) => `Tag${index}`)
  const all = ['WORK', ...numbered]
  // Of the 12 tags 'WORK' drops out, as `tags` already holds 'work'; 11 remain, so 8 are listed
  // and 3 are counted in `more`.
  expect(suggestTags(all, tags, '')).toEqual({ listed: numbered.slice(0, 8), more: 3 })
  expect(suggestTags(all, tags, ' AG1')).toEqual({ listed: ['Tag1', 'Tag10'], more: 0 })
  expect(suggestTags(['Учёба'], [], 'учеба').listed).toEqual(['Учёба'])
})

test('orders tags by use, then by name, each as first written', () => {
  const meetings = [{ tags: ['Work', 'b'] }, { tags: ['work'] }, { tags: ['a'] }]
  expect(distinctTagsByFrequency(meetings)).toEqual(['Work', 'a', 'b'])
})
