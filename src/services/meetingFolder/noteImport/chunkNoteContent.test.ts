/*
 * Each row lists the expected chunks, and their joined text is the input, so a passing row also
 * proves that no character was lost or moved.
 */
import { expect, test } from 'vitest'
import { chunkNoteContent } from './chunkNoteContent.ts'

/**
 * Two of these and an empty line make 749 + 2 + 749 = 1500, exactly the limit; with Windows line
 * ends it is 1502, which forces a cut.
 */
const a = 'a'.repeat(749)
const long = 'x'.repeat(1600)

test.each([
  ['an empty document into one empty chunk', ''],
  ['a blank document into one blank chunk', ' \n'],
  [
    'before headings only',
    '\n Вступление\n',
    '## Итоги\n\n\nтекст\n#тег\n####### семь\r',
    '#\nконец\n\n',
  ],
  ['a long section into as few chunks as fit', `${a}\n\n${a}\n \n\n`, '    b'],
  ['at empty lines with Windows line ends', `${a}\r\n\r\n`, `${a}\r\n\r\nb\r\n`],
  ['around a long paragraph, never through it', '# Часть\n\n', `${long}\nb`],
  ['no chunk out of blank paragraphs', `${long}\n\n \n\n`, `${long}\n\n \n`],
  ['through millions of empty lines', `a${'\n'.repeat(2_000_000)}`, 'b'],
])('cuts %s', (_case, ...chunks) => {
  expect(chunkNoteContent(chunks.join(''))).toEqual(chunks)
})
