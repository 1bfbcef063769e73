/*
 * Pins down the numbers of the layout: where it turns narrow, and how a wish for the notes' size
 * is held to the room there is.
 */
import { expect, test } from 'vitest'
import { isNarrow, notesSize } from './layout.ts'

test('the layout is narrow below 720 px, once it has been measured', () => {
  const widths = [0, 719, 720]
  expect(widths.map((width) => isNarrow({ width, height: 600 }))).toEqual([false, true, false])
})

// In the fourth row, 720 px less 40 for insets and separator leaves 680, and less 340 for the
// other column leaves 340, to which the wish for 720 is cut.
test.each([
  [0, 0, {}, 380, 620],
  [1100, 800, { height: 500 }, 380, 720],
  [1100, 800, { width: 720 }, 720, 720],
  [720, 800, { width: 720 }, 340, 340],
  [500, 800, { width: 720 }, 386.4, 524],
  [500, 400, { height: 524 }, 160, 160],
  [480, 560, {}, 242.4, 284],
])(
  'in %i × %i px, asked for %o, the notes get %d px of %d',
  (width, height, desired, value, max) => {
    expect(notesSize({ width, height }, 48, desired)).toMatchObject({
      value: expect.closeTo(value),
      max,
    })
  },
)
