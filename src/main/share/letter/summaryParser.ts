import { guardTables, keepSignsInWords } from '@kelo/validation'
import markdownIt, { type MarkdownIt, type Token } from 'markdown-it'

const LINK_SCHEMES = /^(https?|mailto):/i

/** A link to nowhere is its text. */
function withoutEmptyLinks(pieces: Token[] | null): Token[] | null {
  let isEmpty = false
  const keep = (piece: Token) => {
    if (piece.type === 'link_open') isEmpty = !piece.attrGet('href')
    return !isEmpty || !piece.type.startsWith('link_')
  }
  return pieces?.filter(keep) ?? null
}

/**
 * These settings are what keeps a letter inert, whatever the summary holds: raw HTML, an image and
 * a link with any other address are never parsed as such. Nothing filters the output afterwards.
 */
function createSummaryParser(): MarkdownIt {
  const parser = markdownIt({ html: false, linkify: false, typographer: false })
  // The page shows a link's definition as text, which the letter must not lose.
  parser.disable(['image', 'reference'])
  parser.validateLink = (address) => LINK_SCHEMES.test(address.trim())
  guardTables(parser)
  keepSignsInWords(parser)
  parser.core.ruler.after('inline', 'linksWithoutAddress', ({ tokens }) => {
    for (const token of tokens) token.children = withoutEmptyLinks(token.children)
  })
  return parser
}

export const summaryParser = createSummaryParser()
