/*
 * Parses the rendered summary with a real DOM and checks what a mail editor would find there, not
 * the string itself. Hostile Markdown must yield only elements and attributes from two short
 * lists. The other tests cover which links survive, how an oversized table degrades, and that
 * blocks carry inline styles.
 */
import { expect, test } from 'vitest'
import { markdownToEmailHtml } from './summaryHtml.ts'

const parse = (markdown: string) =>
  new DOMParser().parseFromString(markdownToEmailHtml(markdown), 'text/html')

/**
 * Lists what may appear, so an element nobody thought of fails the test. A new kind of output that
 * is harmless has to be added here.
 */
const INERT_ELEMENT = /^(p|h[1-6]|b|font|a|pre|code|table|thead|tbody|tr|th|td)$/
/**
 * The characters allowed in a style leave out parentheses and quotes, so `url(...)` cannot pass.
 */
const INERT_ATTRIBUTE = /^(size=\d|href=(https?|mailto):.*|style=[\w\s:;,#.-]+)$/

test.each([
  '<script>alert(1)</script>',
  '<img src=x onerror=alert(1) srcset="y 2x"> <a href="javascript:alert(1)">x</a>',
  '<style>@import "x";</style><link rel=stylesheet href=x><div style="background:url(x)">',
  '![x](https://example.com/a.png) ![x](https://example.com/a.png "t") ![x][i]\n\n[i]: https://example.com/url(a)',
  '[x](javascript:alert(1)) [x](JAVASCRIPT:alert(1)) [x](java&#9;script:alert(1)) [x](vbscript:x)',
  '[x](data:image/png;base64,AA) [x](file:///etc/passwd) [x](//example.com) [x](../a)',
  '[x][r]\n\n[r]: javascript:alert(1)',
  '<javascript:alert(1)> <data:text/html,x> <file:///etc/passwd>',
  `[x](https://example.com '" onmouseover="alert(1)') [x](https://example.com/"onfocus="x)`,
  '```"><script>alert(1)</script>\n<iframe>\n```',
  '`<img src=x>`\n\n# <script>alert(1)</script>',
  '| <script>x</script> | [x](javascript:x) |\n|:-|-:|\n| <img src=x> | <embed src=x> |',
])('%j comes out inert', (markdown) => {
  // The head is searched too, since an HTML parser may move a leading `<style>` or `<link>` there.
  const elements = [...parse(markdown).querySelectorAll('head *, body *')]
  const attributes = elements.flatMap((element) =>
    [...element.attributes].map(({ name, value }) => `${name}=${value}`),
  )
  // Without this, an empty result would pass the two checks below.
  expect(elements).not.toEqual([])
  expect(elements.map((e) => e.localName).filter((name) => !INERT_ELEMENT.test(name))).toEqual([])
  expect(attributes.filter((attribute) => !INERT_ATTRIBUTE.test(attribute))).toEqual([])
})

// `[f]()` loses its link and keeps its text, while the link without a text shows its address. The
// `ftp:` link and the bare address are never parsed as links.
test('only web and mail addresses written as links become links; the rest stays as typed', () => {
  const { body } = parse(
    '[a](https://a.example) [b](HTTP://b.example) <c@example.com> [d](ftp://d.example) https://e.example [f]() [](https://g.example)',
  )
  expect([...body.querySelectorAll('a')].map((link) => link.getAttribute('href'))).toEqual([
    'https://a.example',
    'HTTP://b.example',
    'mailto:c@example.com',
    'https://g.example',
  ])
  expect(body.textContent).toBe(
    'a b c@example.com [d](ftp://d.example) https://e.example f https://g.example\n',
  )
})

// The header has 200 columns and each of the 300 rows fills two, so a full table would have some
// 60,000 cells for 600 values.
test('a table that would be nearly all empty cells becomes lines', () => {
  const { body } = parse(`|${'a|'.repeat(200)}\n|${'-|'.repeat(200)}\n${'|x|y|\n'.repeat(300)}`)
  expect(body.querySelectorAll('td, th')).toHaveLength(0)
  expect(body.querySelector('p:last-child')?.textContent).toBe('x | y')
})

test('every block carries its own look, and a heading has it as tags too', () => {
  const { body } = parse(
    '# A\n\n#### B\n\n`c`\n\n- d\n  1. e\n\n> f\n\n---\n\n    g\n\n| h |\n|-:|\n| i |',
  )
  // Document order, one name for each styled element. The items of a tight list hold no `p`, and
  // the `font` inside a heading has a size but no style.
  const styled = [...body.querySelectorAll('[style]')].map((element) => element.localName)
  expect(styled.join(' ')).toBe('h1 h4 p code ul li ol li blockquote p hr pre table th td')
  expect(body.querySelector('h1')?.innerHTML).toBe('<b><font size="5">A</font></b>')
  expect(body.querySelector('h4')?.style.fontSize).toBe('15px')
  // The column's alignment must survive, with the cell's own look appended to it.
  expect(body.querySelector('td')?.getAttribute('style')).toMatch(/^text-align:right;border:1px/)
})
