/*
 * Pairs Markdown with the exact plain text expected from it: blank lines between blocks, list
 * markers and indents, table rows and link addresses. Some cases pin what must stay as typed, such
 * as asterisks inside words, raw tags and a list of sources.
 */
import { expect, test } from 'vitest'
import { markdownToPlainText } from './summaryText.ts'

test.each([
  [
    'blocks',
    '## Итоги\n**Решили** так\n- a\n  - b\n- c\n\n1. one\n2. two\n\n| A | B |\n|-|-|\n| 1 | 2 |',
    'Итоги\n\nРешили так\n\n- a\n  - b\n- c\n\n1. one\n2. two\n\nA | B\n1 | 2',
  ],
  ['quotes, rules and code', '> q\n\n---\n```js\na\n  b\n```\n`c`', 'q\n\n---\n\na\n  b\n\nc'],
  ['numbers and long items', '9. a\n   b\n10. c  \n    d', '9. a\n   b\n10. c\n    d'],
  ['cells beyond the header', '|a|b|\n|-|-|\n|1|2|3|', 'a | b\n1 | 2|3'],
  ['signs inside words', '5*3*2, f**k, s**t', '5*3*2, f**k, s**t'],
  ['an empty item', '- a\n-\n\nb', '- a\n\nb'],
  ['a list of sources', 'x [1]\n\n[1]: https://a.example', 'x [1]\n\n[1]: https://a.example'],
  [
    'links and markup',
    '[x](https://a.example) <https://b.example> <c@example.com> & <b>"y"</b>',
    'x (https://a.example) https://b.example c@example.com & <b>"y"</b>',
  ],
])('writes %s as readable text', (_, markdown, text) => {
  expect(markdownToPlainText(markdown)).toBe(text)
})
