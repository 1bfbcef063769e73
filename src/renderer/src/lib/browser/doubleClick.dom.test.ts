/*
 * Plays double clicks on a page whose markup is swapped between the two presses, and counts the
 * clicks that still reach a button. Each case then goes on with a drag, a key and a fresh press on
 * the page that the double click has left.
 */
import { expect, test, vi } from 'vitest'
import { dropStrayClicks } from './doubleClick.ts'

const STRIP = '<div class="announcement-strip"><button></button></div>'
const SCREEN = '<main><button></button></main>'

test.each([
  ['goes to what the first one hit', STRIP, undefined, 2],
  ['is lost on the strip that follows a closed one', STRIP, `${STRIP}<hr>`, 1],
  ['is lost on the screen behind a closed strip', STRIP, SCREEN, 1],
  ['reaches the screen behind a closed list', '<button class="sel-backdrop">', SCREEN, 2],
  ['is lost on the backdrop of an opened menu', SCREEN, '<button class="menu-backdrop">', 1],
  ['leaves an opened menu open', '<button>', '<button aria-expanded="true">', 1],
  ['is lost on what follows a hidden panel', '<aside><button></button></aside>', '<button>', 1],
])('the second click of a double click %s', (_, first, next, expected) => {
  let clicks = 0
  let calledOff = 0
  document.body.addEventListener('pointercancel', () => calledOff++)
  function show(html: string): void {
    document.body.innerHTML = html
    // New markup means a new button, so the counter has to be attached again.
    document.querySelector('button')?.addEventListener('click', () => clicks++)
  }
  function press(detail: number): void {
    for (const type of ['mousedown', 'pointerup', 'click']) {
      const event = new MouseEvent(type, { detail, bubbles: true })
      document.querySelector('button')?.dispatchEvent(event)
    }
  }
  const stop = dropStrayClicks()

  show(first)
  press(1)
  if (next) show(next)
  press(2)
  // A dropped press shows up as a `pointercancel` in place of its release, so clicks and cancels
  // add up to 2.
  expect([clicks, calledOff]).toEqual([expected, 2 - expected])

  // The drag of a card, whose press the page keeps from becoming one of the mouse.
  const letGo = vi.fn()
  document.body.addEventListener('pointerup', letGo)
  // No `mousedown` comes here, so only `pointerdown` can clear the mark that a dropped second
  // click has left. Otherwise the release would be swallowed.
  for (const type of ['pointerdown', 'pointerup']) {
    document.querySelector('button')?.dispatchEvent(new MouseEvent(type, { bubbles: true }))
  }
  expect(letGo).toHaveBeenCalledOnce()

  // By a key, and then by a click of its own.
  document.querySelector('button')?.click()
  press(1)
  expect(clicks).toBe(expected + 2)
  // The window outlives the case, and listeners left on it would handle the presses of the next.
  stop()
})
