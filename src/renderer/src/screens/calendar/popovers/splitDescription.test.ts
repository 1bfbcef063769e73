/*
 * Checks which parts of a description become links, and that the segments joined together give
 * back the exact text.
 */
import { expect, test } from 'vitest'
import { splitDescription } from './splitDescription.ts'

test.each([
  ['', []],
  ['HTTPS://a.example', ['HTTPS://a.example']],
  [
    'см. https://a.example/x, и (http://b.example/y?z=1).',
    ['https://a.example/x', 'http://b.example/y?z=1'],
  ],
  [
    '«https://a.example/x»… https://b.example\\nдалее',
    ['https://a.example/x', 'https://b.example'],
  ],
  ['<a href="https://a.example">', ['https://a.example']],
  ['javascript:alert(1) file:///etc/passwd data:text/html,x https://... https://[', []],
])('%j holds the links %j, and loses nothing', (description, links) => {
  const segments = splitDescription(description)
  expect(segments.filter(({ isLink }) => isLink).map(({ text }) => text)).toEqual(links)
  expect(segments.map(({ text }) => text).join('')).toBe(description)
  // Adjacent cuts must not leave empty segments behind.
  expect(segments.filter(({ text }) => text === '')).toEqual([])
})
