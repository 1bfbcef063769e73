/*
 * Checks the pacing and the prefix rule of the reveal with made-up timestamps, so no test waits
 * for real time. `frames` feeds each result back in as the text already shown, as the hook does.
 */
import { expect, test } from 'vitest'
import { createPacer, keepShown } from './reveal.ts'

/** What is on screen after each frame. */
function frames(text: string, active: boolean, count: number, frameMs = 16): string[] {
  const pace = createPacer()
  let shown = ''
  return Array.from({ length: count }, (_, frame) => {
    shown = pace(shown, text, active, frame * frameMs)
    return shown
  })
}

test('a burst is shown little by little, and is nearly caught up with in six seconds', () => {
  // 375 frames of 16 ms make six seconds.
  const lengths = frames('я'.repeat(3000), true, 375).map(({ length }) => length)
  expect(lengths[5]).toBeLessThan(200)
  expect(lengths.at(-1)).toBeGreaterThan(2910)
  // As many different lengths as frames: none of them repeats the one before.
  expect(new Set(lengths).size).toBe(375)
})

test('what is left at the end takes 0.8 seconds, and a stall causes no jump', () => {
  const text = 'я'.repeat(3000)
  // 3000 characters in 0.8 seconds are 3750 a second, or 60 per frame of 16 ms, so the full text
  // comes at about the fiftieth frame.
  expect(frames(text, false, 52).indexOf(text)).toBeGreaterThanOrEqual(48)
  // The minute between the frames counts as 0.1 seconds: 62 characters, then some 375 more.
  expect(frames(text, false, 2, 60_000)[1]?.length).toBeLessThan(500)
})

test('no frame shows half an emoji', () => {
  // Each of these emoji is two code units, so an odd length would mean a split pair.
  expect(frames('😀'.repeat(30), true, 40).filter(({ length }) => length % 2)).toEqual([])
})

test.each([
  ['Отв', 'Ответ', true, 'Отв'],
  ['Сейчас', '', true, ''],
  ['Отказ', 'Ответ', true, 'От'],
  ['а😀', 'а😎', true, 'а'],
  ['  Отв', 'Ответ', false, 'Ответ'],
])('of %j, once the answer is %j (streaming: %s), %j stays', (shown, text, active, kept) => {
  // The two emoji share their first code unit, so the common part is cut back to the letter before
  // them.
  expect(keepShown(shown, text, active)).toBe(kept)
})
