/*
 * Describes when the notes saver sends a list and what it still holds as unsaved, under fake
 * timers. `setUp` gives it a send function that records the text and stays pending until the test
 * ends it, so edits can be placed before, during and after a save.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createNotesSaver, NOTES_SAVE_DEBOUNCE_MS } from './notesSaver.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp() {
  const sent: string[] = []
  // Replaced at each send, so `end` settles the latest one.
  let answer = Promise.withResolvers<void>()
  const saver = createNotesSaver((latest) => {
    sent.push(
      latest()
        .map(({ text }) => text)
        .join('|'),
    )
    answer = Promise.withResolvers()
    return answer.promise
  })
  async function end(outcome: 'resolve' | 'reject') {
    answer[outcome]()
    // Moves no time; it lets the promise callbacks run, and with them any save that follows.
    await vi.advanceTimersByTimeAsync(0)
  }
  return { saver, sent, end, type: (text: string) => saver.change([{ id: 'n1', text }]) }
}

test('saves once after a pause in typing, in the stored form', async () => {
  const { saver, sent, end, type } = setUp()
  type('по')
  vi.advanceTimersByTime(NOTES_SAVE_DEBOUNCE_MS - 1)
  type('позвонить  ')
  // Nearly two full pauses have passed by now, yet nothing is sent: the second edit started the
  // wait anew.
  vi.advanceTimersByTime(NOTES_SAVE_DEBOUNCE_MS - 1)
  expect(sent).toEqual([])

  vi.advanceTimersByTime(1)
  // The typed form keeps its trailing spaces, while the text sent has lost them.
  expect(saver.unsaved()?.typed).toEqual([{ id: 'n1', text: 'позвонить  ' }])
  saver.flush()
  await end('resolve')
  saver.flush()
  expect(sent).toEqual(['позвонить'])
  expect(saver.unsaved()).toBeNull()
})

test('all that is flushed during a save follows it in one more', async () => {
  const { saver, sent, end, type } = setUp()
  for (const text of ['а', 'аб', 'абв']) {
    type(text)
    saver.flush()
  }
  // Ending the first save starts the one with the newest text, so something is still unsaved; the
  // text in between is never sent.
  await end('resolve')
  expect(saver.unsaved()).not.toBeNull()
  await end('resolve')
  expect(sent).toEqual(['а', 'абв'])
  expect(saver.unsaved()).toBeNull()
})

test('a failed list is kept, and waits for the next flush', async () => {
  const { saver, sent, end, type } = setUp()
  type('а')
  saver.flush()
  await end('reject')
  // Running out every timer shows that no retry is scheduled.
  await vi.runAllTimersAsync()
  expect(sent).toEqual(['а'])
  expect(saver.unsaved()).toMatchObject({ failed: true, notes: [{ text: 'а' }] })

  saver.flush()
  await end('resolve')
  expect(sent).toEqual(['а', 'а'])
  expect(saver.unsaved()).toBeNull()
})
