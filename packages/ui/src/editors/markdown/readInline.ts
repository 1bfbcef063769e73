import { keepSignsInWords } from '@kelo/validation'
import { Fragment, type Mark, type Node, type Schema } from '@tiptap/pm/model'
import markdownIt, { type MarkdownIt, type StateInline, type Token } from 'markdown-it'
import { HARD_BREAK } from '../document.ts'

const EMPHASIS_BY_TAG: Record<string, string> = { strong: 'bold', em: 'italic', s: 'strike' }

/** Begins an image, or a link without a text: neither would leave anything to see or to save. */
const WITHOUT_TEXT = /(?:!\[[^\][\n]*|\[)\]\(/y

function keepAsText(state: StateInline, silent: boolean): boolean {
  WITHOUT_TEXT.lastIndex = state.pos
  if (!WITHOUT_TEXT.test(state.src)) return false
  // A pattern for the address would take many seconds over thousands that never end.
  const end = state.src.indexOf(')', WITHOUT_TEXT.lastIndex) + 1
  if (end === 0 || end > state.posMax) return false
  const source = state.src.slice(state.pos, end)
  if (source.includes('\n')) return false
  if (!silent) state.push('literal', '', 0).content = source
  state.pos += source.length
  return true
}

/** A parser for which raw HTML, images and link definitions are plain text. */
export function createParser(): MarkdownIt {
  const parser = markdownIt({ html: false, linkify: true })
  // Joining would hide which characters were escaped.
  parser.disable(['image', 'reference', 'text_join'])
  parser.inline.ruler.before('link', 'literal', keepAsText)
  keepSignsInWords(parser)
  // Addresses are never opened, so they stay exactly as written.
  parser.normalizeLink = (address) => address
  parser.normalizeLinkText = (address) => address
  return parser
}

/** Keeps the backslashes of a Windows path in pasted text, where Markdown drops that of "\_". */
export function keepPaths(text: string): string {
  // Code keeps them by itself.
  if (/`|^(?: {4}|\t)/m.test(text)) return text
  return text.replace(/(?:\b[a-z]:|(?<!\S)\\)\\(?!\\).*/gi, (path) => path.replaceAll('\\', '\\\\'))
}

function markOf(schema: Schema, token: Token): Mark {
  const emphasis = EMPHASIS_BY_TAG[token.tag]
  if (emphasis) return schema.mark(emphasis, { marker: token.markup })
  return schema.mark('link', {
    href: token.attrGet('href'),
    title: token.attrGet('title'),
    bare: token.info === 'auto',
  })
}

function ownMarks(schema: Schema, token: Token): Mark[] {
  if (token.type === 'code_inline') return [schema.mark('code')]
  const lostBackslash = token.info === 'escape' && token.content !== token.markup
  return lostBackslash ? [schema.mark('escaped')] : []
}

/** The content of one of the parser's `inline` tokens. */
export function readInline(schema: Schema, inline: Token | undefined): Fragment {
  const nodes: Node[] = []
  const open: Mark[] = []

  for (const token of inline?.children ?? []) {
    const text = token.type === 'softbreak' ? ' ' : token.content
    if (token.nesting === 1) open.push(markOf(schema, token))
    else if (token.nesting === -1) open.pop()
    else if (token.type === 'hardbreak') nodes.push(schema.node(HARD_BREAK))
    else if (text !== '') {
      const marks = [...open, ...ownMarks(schema, token)]
      const set = marks.reduce<readonly Mark[]>((set, mark) => mark.addToSet(set), [])
      nodes.push(schema.text(text, set))
    }
  }
  return Fragment.fromArray(nodes)
}
