/*
 * Checks that reading and writing a segment's Markdown undo each other. Stored text is read into
 * fragments and written back, while typed text is built from marked pieces, written and sometimes
 * read again. Only the schema of the "note" editor is needed, so no editor is mounted.
 */
import { getSchema } from '@tiptap/core'
import { Fragment } from '@tiptap/pm/model'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { plainExtensions } from './extensions.ts'
import { readParagraphs, writeParagraphs } from './markdown.ts'

const schema = getSchema(plainExtensions('note', () => 'text'))
const shown = (text: string) =>
  readParagraphs(schema, text)
    .map((content) => content.textBetween(0, content.size, '', '\n'))
    .join('\n\n')
const marked = (text: string, ...marks: string[]) =>
  schema.text(
    text,
    marks.map((name) => schema.mark(name)),
  )
const write = (...nodes: ReturnType<typeof marked>[]) =>
  writeParagraphs(schema, [Fragment.fromArray(nodes)])

test.each([
  '2024. Был хороший год',
  '# План\n\n- один\n  * два\n\n\n\n    отступ\n> цитата\n\n---\n',
  '| a | b |\n|:--|--:|\n| 1 | 2 |',
  '```py\ndef __init__(*args, **kw):\n\n\treturn "\\*" `x`\n```',
  '1. ```py\n   def __init__(*args):\n   - ```\n   a*b*c\n   ```',
  '![схема_1](a_b.png "*t*") [](empty) <b>x</b> &amp; <script>alert(1)</script>',
  '[x](javascript:alert(1))\n[ref]: https://example.com',
])('shows %j as it is and writes it back the same', (text) => {
  // No stored text is passed to the writer here, so it cannot look lines up and has to arrive at
  // the same writing by itself.
  expect(shown(text)).toBe(text)
  expect(writeParagraphs(schema, readParagraphs(schema, text))).toBe(text)
})

test.each([
  ['**a** __b__ *c* _d_ ~~e~~ `f*`', 'a b c d e f*'],
  ['**a *b* `c`** [`d` e](https://x.example/я "t")', 'a b c d e'],
  ['[a](https://x.example/a_(b)) [c](<d (e>)', 'a c'],
  ['`a`**`b`** [`c`](d)`e`*`f` g*', 'ab cef g'],
  ['**А**нна, до**говор**, 这是**重要**的', 'Анна, договор, 这是重要的'],
  ['| a \\| b | 1\\. \\*c\\* C:\\dir', '| a | b | 1. *c* C:\\dir'],
])('reads the marks of %j and writes them in the same form', (text, visible) => {
  expect(shown(text)).toBe(visible)
  expect(writeParagraphs(schema, readParagraphs(schema, text))).toBe(text)
})

test('leaves the unedited lines of an edited segment in their own writing', () => {
  const stored = '[**a**](u) ` b `\r\nold'
  const edited = readParagraphs(schema, stored.replace('old', 'new'))
  // The first line still reads as its stored one and is returned from there; "new" matches none
  // and is written afresh. The line end becomes "\n" because the writer joins lines with that
  // alone.
  expect(writeParagraphs(schema, edited, stored)).toBe('[**a**](u) ` b `\nnew')
})

// A row with one text expects no escapes at all. In the fourth, escaping the star before "это" is
// enough, since the one behind it then has nothing to close.
test.each([
  ['5 * 3 < 20 & snake_case_name, C:\\dir [1] ~5'],
  ['5*3*2, 5*3*(2+1), (a)*(b)*(c), f**k и s**t'],
  ['см. https://example.com/__init__/a_b?q=1&r=2 и me@example.com'],
  ['a * b, но *это* не курсив', 'a * b, но \\*это* не курсив'],
  ['\\* [a](b)', '\\\\* \\[a](b)'],
])('escapes in typed %j only what would read back differently', (text, stored = text) => {
  expect(write(marked(text))).toBe(stored)
})

test('writes marks where Markdown can hold them, and never leaves stray markers', () => {
  expect(write(marked('до'), marked('говор', 'bold'), marked('ы'))).toBe('**договор**ы')
  expect(write(marked('до'), marked('говор', 'bold'))).toBe('до**говор**')
  // Markers next to the inner spaces would not be read as bold, so the spaces move outside.
  expect(write(marked('a'), marked(' b ', 'bold'), marked('c'))).toBe('a **b** c')
  // Bold and strike overlap without nesting, so strike is closed with the bold and opened again.
  expect(write(marked('a ', 'bold'), marked('b', 'bold', 'strike'), marked(' c', 'strike'))).toBe(
    '**a ~~b~~** ~~c~~',
  )
  expect(write(marked('5*3*2', 'bold'), marked(' '), marked('f**k s**t', 'italic'))).toBe(
    '**5*3*2** *f**k s**t*',
  )
  // A closing marker between a comma and a letter does not count as one, so the bold is given up.
  expect(write(marked('a,', 'bold'), marked('b '), marked('c', 'italic'))).toBe('a,b *c*')
})

/**
 * At least one character, because ProseMirror allows no empty text node.
 */
const tricky = fc.string({
  unit: fc.constantFrom(...'aя1 *_~`\\[]()!<&#.', 'https://a.io/', '**', '😀'),
  minLength: 1,
})

test('any typed text, with any marks, reads back as that text', () => {
  const piece = fc.tuple(tricky, fc.subarray(['bold', 'italic', 'strike', 'code']))
  // The fixed seed draws the same 500 cases in each run, so a failure can be repeated.
  fc.assert(
    fc.property(fc.array(piece, { minLength: 1, maxLength: 4 }), (pieces) => {
      const stored = write(...pieces.map(([text, marks]) => marked(text, ...marks)))
      // Only the text is compared, as the writer may move or drop marks.
      expect(shown(stored)).toBe(pieces.map(([text]) => text).join(''))
    }),
    { numRuns: 500, seed: 1 },
  )
})
