/*
 * Checks the vertical flip, the margins and the shortening of menus and lists in a window of 400
 * by 300, with anchors 20 high.
 */
import { expect, test } from 'vitest'
import { placeBelow, placeOnRoomierSide } from './placement.ts'

const view = { width: 400, height: 300 }
const row = (top: number) => ({ top, bottom: top + 20 })

test.each([
  ['under its anchor', 10, 40, 180, { top: 34, left: 40 }],
  ['above and pulled in from the right edge', 250, 300, 180, { top: 46, left: 212 }],
  ['at the top margin when neither side has room', 140, -30, 180, { top: 8, left: 8 }],
  ['with its start visible when wider than the window', 10, 40, 500, { top: 34, left: 8 }],
])('a menu stands %s', (_, top, left, width, expected) => {
  expect(placeBelow(row(top), { width, height: 200 }, { gap: 4, left }, view)).toEqual(expected)
})

// For an anchor at 200 the room below is 300 - 8 - 220 - 6 = 66, so a height of 67 flips to 200 -
// 6 - 67 = 127.
test.each([
  ['below while it fits, though there is more room above', 200, 66, { top: 226 }],
  ['above once it does not', 200, 67, { top: 127 }],
  ['shortened below', 130, 280, { top: 156, maxHeight: 136 }],
  ['shortened above', 150, 280, { top: 8, maxHeight: 136 }],
])('a list stands %s', (_, top, height, expected) => {
  expect(placeOnRoomierSide(row(top), height, 6, view)).toEqual(expected)
})
