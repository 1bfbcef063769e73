/*
 * Checks popover positions in a window of 1000 by 700, with both placement preferences and with
 * anchors near the edges.
 */
import { expect, test } from 'vitest'
import { computePopoverPosition } from './computePopoverPosition.ts'

test.each([
  ['beside its anchor', 'right', [100, 100], [300, 200], [208, 100]],
  ['to the left, and up from the bottom edge', 'right', [800, 650], [300, 200], [492, 492]],
  ['to the roomier side when neither fits', 'right', [500, 100], [600, 200], [8, 100]],
  ['to the top when it is too tall', 'right', [100, 100], [300, 900], [208, 8]],
  ['under its anchor, right edges aligned', 'bottom-end', [400, 100], [300, 200], [200, 148]],
  ['above it, and in from the left edge', 'bottom-end', [0, 600], [300, 200], [8, 392]],
  ['as low as it can when neither fits', 'bottom-end', [400, 300], [300, 600], [200, 92]],
] as const)('a popover goes %s', (_, prefer, [left, top], [width, height], expected) => {
  // Each anchor is 100 by 40. With its left edge at 800, the right side would need 908 + 300, past
  // the limit of 992, so the popover starts at 800 - 8 - 300 = 492.
  const anchor = { left, top, right: left + 100, bottom: top + 40 }
  const at = computePopoverPosition(anchor, { width, height }, { width: 1000, height: 700 }, prefer)
  expect([at.left, at.top]).toEqual(expected)
})
