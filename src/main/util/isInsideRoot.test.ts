/*
 * Pins down that a path is judged by where it leads, not by its first characters: `..evil` is an
 * ordinary name, and `ui-evil` a neighbour.
 */
import { posix, win32 } from 'node:path'
import { expect, test } from 'vitest'
import { isInsideRoot } from './isInsideRoot.ts'

test.each([
  ['/app/ui', true],
  ['/app/ui/assets/main.js', true],
  ['/app/ui/..evil', true],
  ['/app/ui/../secrets', false],
  ['/app/ui-evil/index.html', false],
  ['/app', false],
])('%s inside /app/ui: %s', (file, inside) => {
  expect(isInsideRoot('/app/ui', file, posix)).toBe(inside)
})

// Under Windows rules, case and the kind of slash make no difference.
test.each([
  ['c:\\app\\UI\\assets\\main.js', true],
  ['C:/app/ui/../secrets', false],
  ['D:\\app\\ui\\index.html', false],
])('%s inside C:\\app\\ui: %s', (file, inside) => {
  expect(isInsideRoot('C:\\app\\ui', file, win32)).toBe(inside)
})
