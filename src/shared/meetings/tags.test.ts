/*
 * Checks how tags are cleaned for storage and matched against a selection.
 */
import { expect, test } from 'vitest'
import { matchesAnyTag, normalizeTags } from './tags.ts'

const twenty = Array.from({ length: 20 }, (_, index) => `t${index}`)
/**
 * Forty letters is the longest tag kept, so «а» and «б» at place 41 are cut off and the two tags
 * become one.
 */
const forty = 'я'.repeat(40)

test.each([
  { tags: ['  релиз  ', '', '   ', 'баг'], normal: ['релиз', 'баг'] },
  { tags: ['Релиз', 'релиз', 'РЕЛИЗ'], normal: ['Релиз'] },
  { tags: twenty, normal: twenty.slice(0, 12) },
  { tags: [`${forty}а`, `${forty}б`], normal: [forty] },
])('normalises $tags', ({ tags, normal }) => {
  expect(normalizeTags(tags)).toEqual(normal)
})

test.each([
  { tags: [], selected: [], matches: true },
  { tags: ['Релиз'], selected: ['БАГ', ' релиз '], matches: true },
  { tags: ['релиз'], selected: ['баг'], matches: false },
])('$tags against the selection $selected is $matches', ({ tags, selected, matches }) => {
  // Case and outer spaces in the selection do not count, and one shared tag is enough.
  expect(matchesAnyTag(tags, selected)).toBe(matches)
})
