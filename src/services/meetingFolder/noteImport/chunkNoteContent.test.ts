import { expect, test } from 'vitest'
import { chunkNoteContent } from './chunkNoteContent.ts'

const a = 'a'.repeat(749)
const long = 'x'.repeat(1600)

test.each([
  ['an empty document into one empty chunk', ' \n', ['']],
  [
    'before headings only',
    'Вступление\n## Итоги\n\n\nтекст\n#тег\n####### семь\r#\nконец',
    ['Вступление', '## Итоги\n\n\nтекст\n#тег\n####### семь', '#\nконец'],
  ],
  ['a long section into as few chunks as fit', `${a}\n\n\n${a}\n\nb`, [`${a}\n\n${a}`, 'b']],
  ['at empty lines with Windows line ends', `${a}\r\n\r\n${a}\r\n\r\nb`, [`${a}\n\n${a}`, 'b']],
  ['around a long paragraph, never through it', `# Часть\n\n${long}\nb`, ['# Часть', `${long}\nb`]],
  ['no chunk out of blank paragraphs', `${long}\n\n \n\n${long}`, [long, long]],
  ['through millions of empty lines', `a${'\n'.repeat(2_000_000)}b`, ['a\n\nb']],
])('cuts %s', (_case, content, chunks) => {
  expect(chunkNoteContent(content)).toEqual(chunks)
})
