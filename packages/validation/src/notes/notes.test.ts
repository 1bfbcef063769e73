/*
 * Checks the text rules for notes and the two ways of reading a list. The first tables fix single
 * results of normalising, timecodes, sorting and clamping. After them the strict reader must
 * refuse bad lists, and the lenient one must repair them. The property test ties the two together:
 * what the lenient reader gives has to pass the strict one unchanged.
 */
import fc from 'fast-check'
import { describe, expect, test } from 'vitest'
import { z } from 'zod'
import { ingestNotes } from './ingest.ts'
import { clampNotesToBudget, formatNoteTc, normalizeNoteText, sortNotes } from './rules.ts'
import { meetingNotesSchema, stopNotes } from './schemas.ts'

const note = (text: string, id = 'a') => ({ id, text })

// CR LF is one break but CR CR is two, and only the first line loses its indent, since the start
// is trimmed on the whole text.
test.each([
  ['  бюджет 10к  \r\n  второй ряд  ', 'бюджет 10к\n  второй ряд'],
  ['a\tb\r\rc\u2028d', 'a b\n\nc\nd'],
  [' \n\u00a0\r\n', ''],
])('normalises %j', (raw, normal) => {
  expect(normalizeNoteText(raw)).toBe(normal)
})

// Rounding comes before the split into parts, so 59.5 becomes 60 and reads "01:00", not "00:60".
test.each([
  [12.4, '00:12'],
  [59.5, '01:00'],
  [3599, '59:59'],
  [4452, '1:14:12'],
  [86_400, '24:00:00'],
])('writes %s seconds as %s', (seconds, tc) => {
  expect(formatNoteTc(seconds)).toBe(tc)
})

test('sorts timed notes first and keeps the order of the untimed', () => {
  const notes = [{ id: 'A' }, { id: 'B', atSec: 30 }, { id: 'C' }, { id: 'D', atSec: 0 }]
  expect(sortNotes(notes).map(({ id }) => id)).toEqual(['D', 'B', 'A', 'C'])
})

// Seven units leave three, so "abcdef" becomes "abc". A cut that ends in a space is trimmed. The
// emoji needs two units where one is left, so it goes whole, and "x" is dropped although it would
// fit.
test.each([
  [
    ['1234567', 'abcdef', 'x'],
    ['1234567', 'abc'],
  ],
  [
    ['1234567', 'ab cd'],
    ['1234567', 'ab'],
  ],
  [['123456789', '😀', 'x'], ['123456789']],
])('clamps %j to ten units', (texts, kept) => {
  const notes = texts.map((text) => note(text))
  expect(clampNotesToBudget(notes, 10).map(({ text }) => text)).toEqual(kept)
})

// In the last row each note is within the limit alone; only the sum, 2501, is over it.
test.each([
  [[note('раз\r\nдва')], 'note text must not contain CR'],
  [[note('\n \n')], 'note text must not be blank'],
  [[note('раз'), note('два')], 'duplicate note id'],
  [[note('я'.repeat(2500)), note('я', 'b')], 'validation.notesOverBudget'],
])('the strict reader refuses list %#', (notes, message) => {
  expect(meetingNotesSchema.safeParse(notes).error?.message).toContain(message)
})

describe('the lenient reader', () => {
  test('repairs ids, times and types', () => {
    const items = [
      { id: 'note-2', text: 'a', atSec: -5, type: 'task', extra: 1 },
      { id: 'x', text: '  ' },
      { id: 'x', text: 'b', atSec: 12.5, type: 'idea' },
      { id: 'x', text: 'c', atSec: 90_000 },
      { id: 7, text: 'd', atSec: '12' },
    ]
    // The blank second item leaves "x" free for the third. The minter then gives nothing but "x",
    // so the last two ids are counted on from the number of ids taken.
    expect(ingestNotes(items, () => 'x')).toStrictEqual([
      { id: 'note-2', text: 'a', atSec: 0, type: 'task' },
      { id: 'x', text: 'b', atSec: 13 },
      { id: 'note-3', text: 'c', atSec: 86_400 },
      { id: 'note-4', text: 'd' },
    ])
  })

  test('gives a list that the strict reader accepts, whatever arrives', () => {
    // The constant id makes duplicates frequent, and three texts near 900 characters are enough to
    // pass the budget.
    const item = fc.record({
      id: fc.oneof(fc.constant('a'), fc.anything()),
      text: fc.oneof(fc.string({ unit: 'binary', maxLength: 900, size: 'max' }), fc.anything()),
      type: fc.anything(),
      atSec: fc.oneof(fc.double(), fc.anything()),
    })
    const anyNotes = fc.oneof(fc.anything(), fc.array(fc.oneof(item, fc.anything())))
    fc.assert(
      fc.property(anyNotes, (value) => {
        const notes = ingestNotes(value, () => 'a')
        expect(meetingNotesSchema.parse(notes)).toEqual(notes)
      }),
    )
  })

  test('counts minted ids within one Stop request, and takes a missing field', () => {
    const request = z.object({ notes: stopNotes })
    const twoNotes = { notes: [{ text: 'a' }, { text: 'b' }] }
    // This result is thrown away: a counter shared between requests would make the next one start
    // at "note-3".
    request.parse(twoNotes)
    expect(request.parse(twoNotes).notes).toEqual([note('a', 'note-1'), note('b', 'note-2')])
    expect(request.parse({})).toEqual({ notes: [] })
  })
})
