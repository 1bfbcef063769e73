/*
 * Checks the arithmetic that puts the ring around a control and the bubble beside it. Boxes are
 * built from position and size but compared by their edges, so the expected numbers depend on the
 * gaps and margins in the geometry module. Fixed cases pin exact results, and a sweep then tests
 * the gap over a grid of targets.
 */
import { expect, test } from 'vitest'
import { placePopover, ringBox, ringRadius } from './geometry.ts'

const box = (left: number, top: number, width: number, height: number) => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
})
const size = (width: number, height: number) => ({ width, height })
const WINDOW = size(1280, 800)

test('a ring keeps its distance and its corners, and stops at the edge of the window', () => {
  expect(ringBox(box(20, 100, 160, 32), WINDOW)).toEqual(box(16, 96, 168, 40))
  // The right edge stays at 1280 and the top at 0, so only the left and bottom grow by 4.
  expect(ringBox(box(1240, 0, 40, 30), WINDOW)).toEqual(box(1236, 0, 44, 34))
  expect(
    ringRadius({
      borderTopLeftRadius: '12px 6px',
      borderTopRightRadius: '',
      borderBottomRightRadius: '50%',
      borderBottomLeftRadius: '999px',
    }),
  ).toBe('16px 4px 50% 1003px')
})

// In the bottom corner the bubble is centred on 785, which asks for top 755. The window allows
// 732, and the arrow's 53 is then held to 42.
test.each([
  ['beside a button', box(10, 100, 100, 30), size(200, 60), WINDOW, ['right', 122, 85, 30]],
  ['in the top corner', box(1226, 32, 42, 42), size(250, 96), WINDOW, ['left', 964, 8, 45]],
  [
    'in the bottom corner',
    box(900, 770, 100, 30),
    size(200, 60),
    size(1000, 800),
    ['left', 688, 732, 42],
  ],
  ['under a wide card', box(284, 150, 900, 90), size(260, 96), WINDOW, ['bottom', 300, 252, 28]],
  ['over a low card', box(284, 640, 900, 90), size(260, 96), WINDOW, ['top', 300, 532, 28]],
  [
    'where nothing fits',
    box(100, 50, 60, 20),
    size(200, 80),
    size(300, 150),
    ['bottom', 92, 82, 38],
  ],
])('places the bubble %s', (_, target, bubble, view, [side, left, top, arrowOffset]) => {
  expect(placePopover(target, bubble, view)).toEqual({ side, left, top, arrowOffset })
})

test('the bubble never covers its target, even in the smallest window', () => {
  for (const { width, height } of [size(42, 42), size(236, 44), size(600, 400)]) {
    for (let x = 0; x < 620; x += 59) {
      for (let y = 0; y < 560; y += 38) {
        const target = box(x, y, width, height)
        const { left, top } = placePopover(target, size(260, 96), size(620, 560))
        const clear = Math.max(
          left - target.right,
          x - left - 260,
          top - target.bottom,
          y - top - 96,
        )
        // Each difference is the gap on one side, negative where the boxes overlap on that axis.
        expect(clear).toBe(12)
      }
    }
  }
})
