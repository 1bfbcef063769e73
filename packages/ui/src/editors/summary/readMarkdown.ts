import type { Attrs, Node, Schema } from '@tiptap/pm/model'
import type { StateBlock, StateCore, Token } from 'markdown-it'
import { textNodes } from '../document.ts'
import { createParser, readInline } from '../markdown/readInline.ts'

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

export const parser = createParser()
parser.core.ruler.before('inline', 'surplusCells', keepSurplusCells)

/** In all the tables of a text: far over any real summary, and still drawn at once. */
const MAX_CELLS = 5000
const [parseTable] = parser.block.ruler.getRules('')

/**
 * The parser fills up short rows, which can spread a short text over hundreds of thousands of
 * cells. The rows of a table that would be too much become lines of text.
 */
function readTable(state: StateBlock, start: number, end: number, silent: boolean): boolean {
  if (!parseTable?.(state, start, end, true)) return false
  if (silent) return true

  const rows: string[][] = []
  for (let line = start; line < end && !state.isEmpty(line); line += 1) {
    rows.push(cellsOf(state.getLines(line, line + 1, 0, false)))
  }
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
parser.block.ruler.at('table', readTable, { alt: ['paragraph', 'reference'] })

export const TASK_BOX = /^\[([ xX])\](?:\s+|$)/

interface Branch {
  token: Token
  children: Branch[]
}

function toTree(tokens: Token[]): Branch[] {
  const levels: Branch[][] = [[]]
  for (const token of tokens) {
    if (token.nesting === -1) levels.pop()
    else {
      const branch: Branch = { token, children: [] }
      levels.at(-1)?.push(branch)
      if (token.nesting === 1) levels.push(branch.children)
    }
  }
  return levels[0] ?? []
}

/** Removes the tick box that starts an item, and says whether it was ticked; undefined without one. */
function takeTaskBox({ children: [first] }: Branch): boolean | undefined {
  const inline = first?.token.type === 'paragraph_open' ? first.children[0]?.token : undefined
  const box = TASK_BOX.exec(inline?.content ?? '')
  if (!inline || !box) return undefined
  inline.children = parser.parseInline(inline.content.slice(box[0].length), {})[0]?.children ?? []
  return box[1] !== ' '
}

export function readMarkdown(schema: Schema, markdown: string): Node {
  /** Puts an empty paragraph first where the node has to begin with one and does not. */
  function container(name: string, attrs: Attrs | null, content: Node[]): Node {
    return schema.nodes[name]?.createAndFill(attrs, content) ?? schema.node(name, attrs, content)
  }

  const readAll = (branches: Branch[]): Node[] => branches.flatMap(read)
  const textOf = ({ children }: Branch) => readInline(schema, children[0]?.token)

  /** Markdown may mix tasks and plain items in one list; here each stretch is a list of its own. */
  function readBullets(items: Branch[]): Node[] {
    const lists: { name: string; items: Node[] }[] = []
    for (const item of items) {
      const checked = takeTaskBox(item)
      const name = checked === undefined ? 'bulletList' : 'taskList'
      if (lists.at(-1)?.name !== name) lists.push({ name, items: [] })
      const itemName = checked === undefined ? 'listItem' : 'taskItem'
      lists.at(-1)?.items.push(container(itemName, { checked }, readAll(item.children)))
    }
    return lists.map((list) => schema.node(list.name, null, list.items))
  }

  function read(branch: Branch): Node | Node[] {
    const { token, children } = branch
    switch (token.type) {
      case 'paragraph_open':
        return schema.node('paragraph', null, textOf(branch))
      case 'heading_open': {
        const level = Math.min(4, Math.max(2, Number(token.tag.slice(1))))
        return schema.node('heading', { level }, textOf(branch))
      }
      case 'fence':
      case 'code_block': {
        const code = textNodes(schema, token.content.replace(/\n$/, ''))
        return schema.node('codeBlock', { language: token.info.trim() || null }, code)
      }
      case 'hr':
        return schema.node('horizontalRule')
      case 'blockquote_open':
        return container('blockquote', null, readAll(children))
      case 'bullet_list_open':
        return readBullets(children)
      case 'ordered_list_open':
        return schema.node(
          'orderedList',
          { start: Number(token.attrGet('start') ?? 1) },
          readAll(children),
        )
      case 'list_item_open':
        return container('listItem', null, readAll(children))
      case 'table_open':
        return schema.node('table', null, readAll(children))
      case 'tr_open':
        return schema.node('tableRow', null, readAll(children))
      case 'th_open':
      case 'td_open': {
        const align = /left|center|right/.exec(String(token.attrGet('style')))?.[0] ?? null
        const text = schema.node('paragraph', null, textOf(branch))
        return schema.node(token.tag === 'th' ? 'tableHeader' : 'tableCell', { align }, text)
      }
      default:
        return readAll(children)
    }
  }

  return container('doc', null, readAll(toTree(parser.parse(markdown, {}))))
}
