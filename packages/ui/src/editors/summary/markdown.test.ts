/*
 * Checks that the summary's Markdown reader and writer undo each other. Fixed samples go from
 * Markdown to a document and back, while generated text goes the other way, from a document to
 * Markdown and back. The other tests cover extremes: sparse tables, unclosed links, fence labels
 * and headings with line feeds. The tests share only the schema, so their order does not matter.
 */
import { getSchema } from '@tiptap/core'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { summaryExtensions } from './extensions.ts'
import { readMarkdown } from './readMarkdown.ts'
import { writeMarkdown } from './writeMarkdown.ts'

const schema = getSchema(summaryExtensions)

// A row with one string has to come back unchanged. A second string is the normal form to expect,
// as where heading levels 1 and 6 come back as 2 and 4.
test.each([
  [''],
  ['## Итоги\n\nТекст **жирный**, [ссылка](https://a.example)  \nи https://b.example/a_b\n\n---'],
  ['- [x] готово\n- [ ] **нет**\n  - вложенный\n    1. глубже\n\n       абзац'],
  ['9. девять\n10. десять\n    - пункт'],
  ['> цитата\n>\n> - пункт'],
  ['> раз\u2028два'],
  ['````js\nconst a = "```"\n\n  b * c\n````'],
  ['| a | b \\| c |\n| :--- | ---: |\n| `x` |  |'],
  ['5 * 3 < 20 & snake_case, <u>x</u> <script>alert(1)</script>'],
  ['![схема](a.png) [x](javascript:alert(1))\n\n[ref]: https://a.example'],
  ['> a|b\n> -|-\n> |1|2|3 \\| 4|', '> | a | b |\n> | --- | --- |\n> | 1 | 2\\|3 \\| 4 |'],
  ['# один\n\n###### шесть', '## один\n\n#### шесть'],
  ['* пункт\n* [ ] задача\n\nстрока\nдальше', '- пункт\n\n- [ ] задача\n\nстрока дальше'],
])('reads %j and writes it again without losing anything', (markdown, written = markdown) => {
  const doc = readMarkdown(schema, markdown)
  // Throws on content that the schema forbids, which a matching string alone would not reveal.
  doc.check()
  expect(writeMarkdown(doc)).toBe(written)
})

test('a table that would be nearly all empty cells becomes lines, and loses no text', () => {
  const columns = Array.from({ length: 200 }, (_, n) => `c${n}`).join('|')
  const markdown = `|${columns}|\n|${'-|'.repeat(200)}\n${'|**x**|y|\n'.repeat(300)}## Итог`
  const doc = readMarkdown(schema, markdown)
  doc.check()
  // One line for the header, 300 for the rows and one heading make 302, so the last row is child
  // 300.
  expect(doc.childCount).toBe(302)
  expect(doc.child(0).textContent).toBe(columns.replaceAll('|', ' | '))
  expect(doc.child(300).textContent).toBe('x | y')
  expect(doc.child(301).type.name).toBe('heading')
})

test('many short tables cannot flood the page either', () => {
  const table = `|${'a|'.repeat(60)}\n|${'-|'.repeat(60)}\n${'|x|\n'.repeat(30)}\n`
  const doc = readMarkdown(schema, table.repeat(50))
  doc.check()
  expect(doc.firstChild?.type.name).toBe('table')
  // Filled out, 50 tables of 31 rows and 60 columns would hold 93,000 cells, each taking at least
  // 4 positions with its empty paragraph.
  expect(doc.nodeSize).toBeLessThan(50_000)
  expect(doc.textContent.match(/x/g)).toHaveLength(50 * 30)
})

test('links without a text that never end are read as text, however many there are', () => {
  // At 1.2 million characters, rescanning the rest of the text at each bracket would take far too
  // long.
  const markdown = '[]('.repeat(400_000)
  expect(readMarkdown(schema, markdown).textContent).toBe(markdown)
})

test("a fence's label becomes no class of the page", () => {
  const markdown = '```x overlay\na\n```'
  const doc = readMarkdown(schema, markdown)
  const drawn = schema.nodes.codeBlock?.spec.toDOM?.(doc.child(0))
  expect(drawn).toEqual(['pre', ['code', { 'data-language': 'x overlay' }, 0]])
  expect(writeMarkdown(doc)).toBe(markdown)
})

test('a heading that lines of code were pasted into stays one heading', () => {
  const heading = schema.node('heading', { level: 2 }, schema.text('a\nb'))
  expect(writeMarkdown(schema.node('doc', null, heading))).toBe('## a b')
})

test('text typed into any kind of block reads back as that text in that block', () => {
  // The pieces are characters and strings that Markdown may read as syntax. Outer spaces are
  // trimmed and empty results dropped, because Markdown cannot hold the former and a text node
  // cannot be empty.
  const words = fc
    .string({
      unit: fc.constantFrom(...'aя1 *_~`\\[]()!<>#.-+=|:', '&lt;', '[ ] ', 'http://a.io/'),
    })
    .map((text) => text.trim())
    .filter(Boolean)

  fc.assert(
    fc.property(words, words, (a, b) => {
      const paragraph = (...content: ReturnType<typeof schema.node>[]) =>
        schema.node('paragraph', null, content)
      const line = paragraph(schema.text(a))
      const lines = paragraph(schema.text(a), schema.node('hardBreak'), schema.text(b))
      const list = (name: string, item: string) =>
        schema.node(name, null, schema.node(item, null, [lines, line]))
      const doc = schema.node('doc', null, [
        lines,
        schema.node('heading', { level: 2 }, schema.text(a)),
        list('bulletList', 'listItem'),
        list('orderedList', 'listItem'),
        list('taskList', 'taskItem'),
        schema.node('blockquote', null, [lines, schema.node('codeBlock', null, schema.text(b))]),
        schema.node(
          'table',
          null,
          schema.node('tableRow', null, schema.node('tableHeader', null, line)),
        ),
      ])

      // Compares the type and text of the top-level blocks, with a mark between inner blocks and a
      // line feed for a hard break. Differences in marks, such as a typed address becoming a link,
      // go unnoticed here.
      const outline = (root: typeof doc) =>
        root.children.map((block) => [
          block.type.name,
          block.textBetween(0, block.content.size, '¶', '\n'),
        ])
      expect(outline(readMarkdown(schema, writeMarkdown(doc)))).toEqual(outline(doc))
    }),
    { numRuns: 300, seed: 1 },
  )
})
