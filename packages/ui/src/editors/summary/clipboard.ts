import { Fragment, type Node, type ResolvedPos, type Schema, Slice } from '@tiptap/pm/model'
import { isInTable, TableMap } from '@tiptap/pm/tables'
import type { EditorProps } from '@tiptap/pm/view'
import { textNodes } from '../document.ts'
import { keepPaths, readInline } from '../markdown/readInline.ts'
import { parser, readMarkdown } from './readMarkdown.ts'

const textOf = (node: Node) => node.textBetween(0, node.content.size, '\n', '\n')

function markerOf(list: Node, item: Node, index: number): string {
  // The own text of an item above the selection was not copied.
  if (!item.firstChild?.isTextblock) return ''
  if (list.type.name === 'orderedList') return `${list.attrs.start + index}. `
  return list.type.name === 'taskList' ? `- [${item.attrs.checked ? 'x' : ' '}] ` : '- '
}

function writePlain(block: Node): string {
  switch (block.type.name) {
    case 'bulletList':
    case 'orderedList':
    case 'taskList':
      return block.children
        .map((item, index) => {
          const marker = markerOf(block, item, index)
          const text = item.children.map(writePlain).join('\n')
          return marker + text.replaceAll('\n', marker ? '\n  ' : '\n')
        })
        .join('\n')
    case 'table':
      return block.children.map(writePlain).join('\n')
    case 'tableRow':
      return block.children.map((cell) => textOf(cell).replaceAll('\n', ' ')).join('\t')
    default:
      return block.isTextblock ? textOf(block) : block.children.map(writePlain).join('\n\n')
  }
}

function isWithinBlock({ content }: Slice | Node): boolean {
  let blocks = 0
  content.descendants((node) => {
    if (node.isTextblock) blocks += 1
  })
  return blocks < 2
}

/** Copied content as a reader sees it. Words from within one block come without its marker. */
function writePlainText(slice: Slice): string {
  const { content } = slice
  if (isWithinBlock(slice)) return content.textBetween(0, content.size, '\n', '\n')
  return content.content.map(writePlain).join('\n\n')
}

const paragraphs = (schema: Schema, contents: (Fragment | Node[])[]) =>
  Fragment.fromArray(contents.map((content) => schema.node('paragraph', null, content)))

const isList = (block: Node | null) => Boolean(block?.firstChild?.firstChild?.isTextblock)
/** Blocks whose marker would be lost in a sentence. */
const isMarked = (block: Node | null) =>
  isList(block) || block?.type.name === 'heading' || block?.type.name === 'blockquote'

/** Markdown would number the items anew: "2024. …" over "2022. …" would become 2024 and 2025. */
function isMisnumbered(text: string): boolean {
  const numbers = Array.from(text.matchAll(/^\d+(?=[.)])/gm), Number)
  const [first = 0] = numbers
  return numbers.some((n, at) => n !== first + at) && numbers.some((n) => n !== first)
}

/** Pasted text is Markdown, but a line that goes into a sentence is a part of that sentence. */
export function readPastedText(schema: Schema, pasted: string, $context: ResolvedPos): Slice {
  const text = keepPaths(pasted)
  const line = text.replace(/[\r\n]+$/, '')
  const { parent, depth } = $context
  const inSentence = parent.isTextblock && parent.content.size > 0
  const inCell = depth > 0 && Boolean($context.node(depth - 1).type.spec.tableRole)
  const doc = readMarkdown(schema, text)
  const { content, textContent, firstChild } = doc
  const isLine = !/[\r\n]/.test(line) || (isMarked(firstChild) && isWithinBlock(doc))
  // Alone, "25." or "#" would be an empty list or heading.
  const isEmpty = textContent === '' && firstChild?.type.name !== 'horizontalRule'
  const readLines = (lines: string[]) =>
    Slice.maxOpen(
      paragraphs(
        schema,
        lines.map((one) => readInline(schema, parser.parseInline(one, {})[0])),
      ),
    )

  if (isLine && (inSentence || inCell || isEmpty)) return readLines([line])
  const isNumbered = doc.childCount === 1 && firstChild?.type.name === 'orderedList'
  if (isNumbered && isMisnumbered(line)) return readLines(line.split(/[\r\n]+/))
  return Slice.maxOpen(content, false)
}

/** Markdown has no merged cells: the first of them gets the text, and the others stay empty. */
function splitCells(table: Node): Node {
  const { map, width } = TableMap.get(table)
  const rows = table.children.map((row, index) => {
    const slots = map.slice(index * width, (index + 1) * width)
    const cells = slots.map((pos, column) => {
      // A short row has no cell in its last slots.
      const cell = pos > 0 ? table.nodeAt(pos) : null
      const type = cell?.type ?? table.type.schema.nodes.tableCell
      const isFirst = map.indexOf(pos) === index * width + column
      return type?.createAndFill({ align: cell?.attrs.align }, isFirst ? cell?.content : null)
    })
    return row.copy(Fragment.fromArray(cells.flatMap((cell) => cell ?? [])))
  })
  return table.copy(Fragment.fromArray(rows))
}

const withoutMergedCells = (content: Fragment): Fragment =>
  Fragment.fromArray(
    content.content.map((node) =>
      node.type.name === 'table' ? splitCells(node) : node.copy(withoutMergedCells(node.content)),
    ),
  )

function withPlainTables({ content, openStart, openEnd }: Slice): Slice {
  const isOfTable = ({ firstChild }: Fragment) => Boolean(firstChild?.type.spec.tableRole)
  let inner = content
  while (inner.firstChild && inner.childCount === 1 && isOfTable(inner)) {
    inner = inner.firstChild.content
  }
  // A spreadsheet copies a single cell as a table, but what was meant is its text.
  if (isOfTable(content) && !isOfTable(inner)) return Slice.maxOpen(inner)
  return new Slice(withoutMergedCells(content), openStart, openEnd)
}

/** A list that is pasted into a sentence stands beside it, or its first marker would be lost. */
function withWholeLists(slice: Slice): Slice {
  const { content, openEnd } = slice
  if (!isList(content.firstChild)) return slice
  return new Slice(content, 0, isList(content.lastChild) ? 0 : openEnd)
}

function fitsIntoCell({ content }: Slice): boolean {
  const role = content.firstChild?.type.spec.tableRole
  if (role) return role !== 'table' || content.childCount === 1
  return content.content.every((node) => node.isInline || node.type.name === 'paragraph')
}

export const clipboardProps: EditorProps = {
  clipboardTextSerializer: writePlainText,

  transformPasted(pasted, { state }) {
    const slice = withPlainTables(pasted)
    const { $from } = state.selection
    if (!isInTable(state)) {
      const inSentence = $from.depth === 1 && $from.parent.content.size > 0
      return inSentence && !isWithinBlock(slice) ? withWholeLists(slice) : slice
    }
    if (fitsIntoCell(slice)) return slice
    // A cell holds only paragraphs, and anything else would cut its table in two.
    const lines = writePlainText(slice).replaceAll('\t', ' ').split(/\n\s*/)
    const contents = lines.map((line) => textNodes(state.schema, line))
    return Slice.maxOpen(paragraphs(state.schema, contents))
  },
}
