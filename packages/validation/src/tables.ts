import type { MarkdownIt, StateBlock, StateCore } from 'markdown-it'

const cellsOf = (row = '') => row.replace(/^[\s>]*\|?|(?<!\\)\|\s*$/g, '').split(/(?<!\\)\|/)

/** Markdown drops the cells that a row has beyond its header's; here they join its last cell. */
function keepSurplusCells({ src, tokens }: StateCore) {
  const lines = src.split('\n')
  let cells: string[] = []
  let column = 0

  for (const [index, token] of tokens.entries()) {
    if (token.type === 'tr_open' && token.map) {
      cells = cellsOf(lines[token.map[0]])
      column = 0
    } else if (tokens[index - 1]?.type === 'td_open') {
      column += 1
      if (tokens[index + 2]?.type !== 'tr_close' || cells.length <= column) continue
      const rest = cells.slice(column - 1).join('|')
      token.content = rest.replaceAll('\\|', '|').trim()
    }
  }
}

/** In all the tables of a text: far over any real summary, and still drawn at once. */
const MAX_CELLS = 5000

/** Makes a Markdown parser lose no text of a table, and spread a short one over no flood of cells. */
export function guardTables(parser: MarkdownIt): void {
  const { ruler } = parser.block
  const [parseTable] = ruler.getRules('')

  /** As the parser sees it, a table goes on until something else begins. */
  function endOfTable(state: StateBlock, start: number, end: number): number {
    const beginnings = ruler.getRules('blockquote')
    let line = start + 2
    while (
      line < end &&
      !state.isEmpty(line) &&
      (state.sCount[line] ?? 0) >= state.blkIndent &&
      !beginnings.some((begins) => begins(state, line, end, true))
    ) {
      line += 1
    }
    return line
  }

  /**
   * The parser fills up short rows, which can spread a short text over hundreds of thousands of
   * cells. The rows of a table that would be too much become lines of text.
   */
  function readTable(state: StateBlock, start: number, end: number, silent: boolean): boolean {
    if (!parseTable?.(state, start, end, true)) return false
    if (silent) return true

    const lines = state.getLines(start, endOfTable(state, start, end), 0, false).split('\n')
    const rows = lines.map(cellsOf)
    const cells = Number(state.env.cells ?? 0) + rows.length * (rows[0]?.length ?? 0)
    if (cells <= MAX_CELLS) {
      state.env.cells = cells
      return parseTable(state, start, end, false)
    }

    for (const row of rows.toSpliced(1, 1)) {
      state.push('paragraph_open', 'p', 1)
      const inline = state.push('inline', '', 0)
      inline.content = row.map((cell) => cell.trim()).join(' | ')
      inline.children = []
      state.push('paragraph_close', 'p', -1)
    }
    state.line = start + rows.length
    return true
  }

  ruler.at('table', readTable, { alt: ['paragraph', 'reference'] })
  parser.core.ruler.before('inline', 'surplusCells', keepSurplusCells)
}
