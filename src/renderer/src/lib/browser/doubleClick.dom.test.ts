import { expect, test } from 'vitest'
import { dropStrayClicks } from './doubleClick.ts'

const STRIP = '<div class="announcement-strip"><button></button></div>'

test.each([
  ['goes to what the first one hit', undefined, 2],
  ['is lost on the strip that follows a closed one', `${STRIP}<hr>`, 1],
  ['is lost on the screen behind a closed strip', '<main><button></button></main>', 1],
])('the second click of a double click %s', (_, next, expected) => {
  let clicks = 0
  function show(html: string): void {
    document.body.innerHTML = html
    document.querySelector('button')?.addEventListener('click', () => clicks++)
  }
  function press(detail: number): void {
    for (const type of ['mousedown', 'pointerup', 'click']) {
      const event = new MouseEvent(type, { detail, bubbles: true })
      document.querySelector('button')?.dispatchEvent(event)
    }
  }
  const stop = dropStrayClicks()

  show(STRIP)
  press(1)
  if (next) show(next)
  press(2)
  expect(clicks).toBe(expected)

  // By a key, and then by a click of its own.
  document.querySelector('button')?.click()
  press(1)
  expect(clicks).toBe(expected + 2)
  stop()
})
