/*
 * Turns the summary into plain text by walking the same parsed tokens that the HTML form is made
 * from, so both forms agree on what is a link, a list or a table. Block tokens drive an outline
 * that holds the lines so far and the open lists, and inline tokens are flattened to a string
 * first. That string becomes a line of the outline or, inside a table, a cell of the current row.
 */
import type { Token } from 'markdown-it'
import { summaryParser } from './summaryParser.ts'

const INDENT = '  '

/** A link is followed by its address, unless its text says the same. */
function inlineText(pieces: Token[]): string {
  let text = ''
  // One variable is enough, since links do not nest in Markdown.
  let link = { start: 0, address: '' }
  for (const piece of pieces) {
    switch (piece.type) {
      case 'text':
      case 'code_inline':
        text += piece.content
        break
      case 'softbreak':
      case 'hardbreak':
        text += '\n'
        break
      case 'link_open':
        link = { start: text.length, address: String(piece.attrGet('href') ?? '') }
        break
      case 'link_close': {
        const label = text.slice(link.start)
        if (!['', label, `mailto:${label}`].includes(link.address)) text += ` (${link.address})`
      }
    }
  }
  return text
}

/** Lines of text, indented and numbered by the lists that are open. */
function createOutline() {
  const lines: string[] = []
  /** A numbered list has the number of its next item. */
  const lists: { next?: number }[] = []
  // The marker waits for the item's first text, and only that line gets it.
  let pendingMarker: string | undefined

  return {
    lines,
    separate() {
      // Adds no blank line at the very start, after another blank, or within a list, whose items
      // stay close together.
      if (lists.length === 0 && lines.at(-1)) lines.push('')
    },
    write(text: string) {
      const first = pendingMarker ?? INDENT.repeat(lists.length)
      // Further lines align under the text: after `10. ` they get four spaces.
      const further = ' '.repeat(first.length)
      for (const [index, line] of text.split('\n').entries()) {
        lines.push((index === 0 ? first : further) + line)
      }
      pendingMarker = undefined
    },
    openList: (firstNumber?: number) => lists.push({ next: firstNumber }),
    closeList: () => lists.pop(),
    openItem() {
      const list = lists.at(-1)
      const marker = list?.next === undefined ? '- ' : `${list.next++}. `
      // An item of a list inside another is indented by one step, as in `  - b`.
      pendingMarker = INDENT.repeat(lists.length - 1) + marker
    },
    closeItem() {
      // An empty item never used its marker, which would otherwise land on the next paragraph.
      pendingMarker = undefined
    },
  }
}

/** The summary for editors that paste only text. */
export function markdownToPlainText(markdown: string): string {
  const outline = createOutline()
  let row: string[] | undefined

  for (const token of summaryParser.parse(markdown, {})) {
    switch (token.type) {
      case 'heading_open':
      case 'paragraph_open':
      case 'table_open':
        outline.separate()
        break
      case 'bullet_list_open':
        outline.separate()
        outline.openList()
        break
      case 'ordered_list_open':
        outline.separate()
        // The parser sets `start` only when a list does not begin with 1.
        outline.openList(Number(token.attrGet('start') ?? 1))
        break
      case 'bullet_list_close':
      case 'ordered_list_close':
        outline.closeList()
        break
      case 'list_item_open':
        outline.openItem()
        break
      case 'list_item_close':
        outline.closeItem()
        break
      case 'tr_open':
        row = []
        break
      case 'tr_close':
        if (row) outline.lines.push(row.join(' | '))
        row = undefined
        break
      case 'inline': {
        const text = inlineText(token.children ?? [])
        // Cells are collected until the row closes, then joined into one line.
        if (row) row.push(text)
        else outline.write(text)
        break
      }
      case 'fence':
      case 'code_block':
        outline.separate()
        // The content of a code block ends with a line break, which would add an empty line.
        outline.write(token.content.replace(/\n$/, ''))
        break
      case 'hr':
        outline.separate()
        outline.lines.push('---')
    }
  }

  const { lines } = outline
  // Drops empty lines at the end. If there is no other line the index is -1, and the result is an
  // empty string.
  return lines.slice(0, lines.findLastIndex((line) => line !== '') + 1).join('\n')
}
