import markdownIt, { type Renderer, type Token } from 'markdown-it'
import { summaryParser } from './summaryParser.ts'

// Mail editors drop style sheets on paste, so every element carries its own look.

export const EMAIL_P_STYLE = 'margin:0 0 12px'

const LIST_STYLE = 'margin:0 0 12px;padding-left:24px'
const CELL_STYLE = 'border:1px solid #d0d0d0;padding:4px 8px'
const CODE_STYLE = 'font-family:Menlo,Consolas,monospace;font-size:13px'

const STYLES: Record<string, string> = {
  heading_open: 'margin:16px 0 8px;font-weight:600;line-height:1.3',
  paragraph_open: EMAIL_P_STYLE,
  bullet_list_open: LIST_STYLE,
  ordered_list_open: LIST_STYLE,
  list_item_open: 'margin:0 0 4px',
  blockquote_open: 'margin:0 0 12px;padding-left:12px;border-left:3px solid #d0d0d0;color:#555555',
  table_open: 'border-collapse:collapse;margin:0 0 12px',
  th_open: `${CELL_STYLE};font-weight:600`,
  td_open: CELL_STYLE,
  hr: 'border:0;border-top:1px solid #d0d0d0;margin:16px 0',
  code_block: 'margin:0 0 12px;padding:8px;background:#f4f4f4;white-space:pre-wrap',
  fence: CODE_STYLE,
  code_inline: `${CODE_STYLE};background:#f4f4f4`,
}

const SMALLEST_HEADING = { px: 14, fontSize: 3 }
const HEADING_SIZES: Record<string, typeof SMALLEST_HEADING> = {
  h1: { px: 20, fontSize: 5 },
  h2: { px: 18, fontSize: 4 },
  h3: { px: 16, fontSize: 4 },
  h4: { px: 15, fontSize: 3 },
}

const headingSize = (tag = '') => HEADING_SIZES[tag] ?? SMALLEST_HEADING

/** A cell of an aligned column has a style already, and an element may have only one. */
function addStyle(token: Token, css: string): void {
  const existing = token.attrGet('style')
  token.attrSet('style', existing ? `${existing};${css}` : css)
}

function dress(token: Token): void {
  const style = STYLES[token.type]
  if (style) addStyle(token, style)
  if (token.type === 'heading_open') addStyle(token, `font-size:${headingSize(token.tag).px}px`)

  // A fence's language and a link's title are free text, which no attribute is to carry.
  if (token.type === 'fence') token.info = ''
  if (token.type === 'link_open')
    token.attrs = token.attrs?.filter(([name]) => name === 'href') ?? null

  token.children?.forEach(dress)
}

/** Some editors drop CSS sizes too, but keep `<b>` and `<font>`. */
function createRenderer(): Renderer {
  const { renderer, utils } = markdownIt()
  renderer.rules.heading_open = (tokens, index, options) => {
    const { fontSize } = headingSize(tokens[index]?.tag)
    return `${renderer.renderToken(tokens, index, options)}<b><font size="${fontSize}">`
  }
  renderer.rules.heading_close = (tokens, index, options) =>
    `</font></b>${renderer.renderToken(tokens, index, options)}`
  renderer.rules.link_open = (tokens, index, options) => {
    const link = renderer.renderToken(tokens, index, options)
    // Without a text it would not be seen.
    const isEmpty = tokens[index + 1]?.type === 'link_close'
    return isEmpty ? link + utils.escapeHtml(String(tokens[index]?.attrGet('href'))) : link
  }
  return renderer
}

const renderer = createRenderer()

export function markdownToEmailHtml(markdown: string): string {
  const tokens = summaryParser.parse(markdown, {})
  tokens.forEach(dress)
  return renderer.render(tokens, summaryParser.options, {})
}
