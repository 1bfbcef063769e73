/*
 * Checks the edits behind the code boxes, written as one string in which _ is an empty box. A
 * result reads as the new boxes and the focus, and null means that nothing changes.
 */
import { expect, test } from 'vitest'
import { type DigitEdit, eraseWith, fillFrom, typeInto } from './digits.ts'

const boxes = (text: string) => [...text].map((char) => char.replace('_', ''))
const written = (edit: DigitEdit | null) =>
  edit && `${edit.digits.map((digit) => digit || '_').join('')} at ${edit.focus}`

// "71" over an old 1 leaves 7 for the box, while "78" lacks the old digit and so fills two boxes.
test.each([
  ['______', 0, 'a', null],
  ['1_____', 0, '1a', null],
  ['12____', 0, '', '_2____ at 0'],
  ['12____', 0, '71', '72____ at 1'],
  ['12____', 0, '11', '12____ at 1'],
  ['12____', 0, '78', '78____ at 2'],
  ['______', 0, '12 3a45', '12345_ at 5'],
])('in %s, box %i taking "%s" gives %s', (before, box, value, after) => {
  expect(written(typeInto(boxes(before), box, value))).toBe(after)
})

// Six digits start at the first box even when pasted at box 2. From box 4, the 3 of "123" finds no
// box, yet the focus still counts it.
test.each([
  ['______', 2, '482 915', '482915 at 6'],
  ['1____9', 1, '23', '123__9 at 3'],
  ['______', 4, '123', '____12 at 7'],
])('in %s, a paste at box %i of "%s" gives %s', (before, box, text, after) => {
  expect(written(fillFrom(boxes(before), box, text))).toBe(after)
})

// Box 3 is empty, so Backspace there erases box 2, while Delete stays where it is.
test.each([
  ['Backspace', 3, '12____ at 2'],
  ['Backspace', 1, '1_3___ at 1'],
  ['Delete', 3, '123___ at 3'],
] as const)('in 123___, %s at box %i gives %s', (key, box, after) => {
  expect(written(eraseWith(key, boxes('123___'), box))).toBe(after)
})
