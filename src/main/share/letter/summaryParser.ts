import markdownIt, { type MarkdownIt } from 'markdown-it'

const LINK_SCHEMES = /^(https?|mailto):/i

/**
 * These settings are what keeps a letter inert, whatever the summary holds: raw HTML, an image and
 * a link with any other address are never parsed as such. Nothing filters the output afterwards.
 */
function createSummaryParser(): MarkdownIt {
  const parser = markdownIt({ html: false, linkify: false, typographer: false }).disable('image')
  parser.validateLink = (address) => LINK_SCHEMES.test(address.trim())
  return parser
}

export const summaryParser = createSummaryParser()
