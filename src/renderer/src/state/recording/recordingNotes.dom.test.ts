/*
 * Checks how a stop empties the live notes while it tidies, times and cuts them.
 */
import { expect, test } from 'vitest'
import { setRecordingNotes, takeAllForStop } from './recordingNotes.ts'

test('a stop takes the notes once, tidied, each with a time', () => {
  setRecordingNotes([
    { id: 'a', text: '  бюджет 10к  \r\n  второй ряд  ', atSec: 5, type: 'agreement' },
    { id: 'b', text: ' \n ', atSec: 7 },
    { id: 'c', text: 'недописан' },
  ])

  expect(takeAllForStop()).toEqual([
    { id: 'a', text: 'бюджет 10к\n  второй ряд', atSec: 5, type: 'agreement' },
    { id: 'c', text: 'недописан', atSec: 0 },
  ])
  expect(takeAllForStop()).toEqual([])
})

test('notes over the budget are cut to the room that is left', () => {
  const texts = ['x'.repeat(2497), 'ab cdef', 'ghi', 'jk']
  setRecordingNotes(texts.map((text) => ({ id: text, text, atSec: 1 })))

  // With 2500 in all, 3 are left after the first note: 'ab ' loses its space and costs 2, 'g'
  // takes the last one, and 'jk' is dropped.
  expect(takeAllForStop().map(({ text }) => text)).toEqual([texts[0], 'ab', 'g'])
})
