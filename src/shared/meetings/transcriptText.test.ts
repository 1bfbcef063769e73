/*
 * Pins the shared form of a transcript: one newline joins the turns, and a newline within a turn
 * stays as it is.
 */
import { expect, test } from 'vitest'
import { formatTranscriptWithSpeakers } from './transcriptText.ts'

test('writes each turn with its time and speaker, leaving its text as it is', () => {
  const turns = [
    { tc: '00:01', speakerId: 's1', text: 'раз\nдва' },
    { tc: '1:00:05', speakerId: 's2', text: 'три' },
  ]
  expect(formatTranscriptWithSpeakers(turns, (id) => id.toUpperCase())).toBe(
    '[00:01] S1: раз\nдва\n[1:00:05] S2: три',
  )
})
