import { Fragment, type Schema } from '@tiptap/pm/model'
import { joinLines, splitLines, textNodes } from '../document.ts'
import { createParser, readInline } from '../markdown/readInline.ts'
import { type Dialect, writeInline, writeUnchecked } from '../markdown/writeInline.ts'

// A segment is read line by line and only for its inline marks. Headings, lists, tables and
// indentation are therefore plain text, which an edit elsewhere in the segment cannot damage.

const parser = createParser().disable(['entity', 'autolink'])
const RISKY = /[\\`*_~[\]!]|:(?=\/\/)/g
/** Code may begin right behind the marker of a list's item, but never ends there. */
const FENCE = /^[\s>]*((?:[-*+]|\d+[.)])\s+)?(`{3,}(?=[^`]*$)|~{3,})(.*)$/

function readLine(schema: Schema, line: string): Fragment {
  return readInline(schema, parser.parseInline(line, {})[0])
}

/** The marker that fenced code began with, while that code goes on. */
export type Fence = string | undefined

/** A fence that no line closes, for text that is no Markdown. */
export const PLAIN_TEXT: Fence = ' '

function fenceAfterLine(open: Fence, line: string): Fence {
  const [, marker, fence, rest] = FENCE.exec(line) ?? []
  if (open === undefined) return fence
  return !marker && fence?.startsWith(open) && rest?.trim() === '' ? undefined : open
}

/** Is told the lines of a text in order, and says of each whether it belongs to fenced code. */
function trackFences(open: Fence): (line: string, mayOpen?: boolean) => boolean {
  return (line, mayOpen = true) => {
    const before = open
    if (before !== undefined || mayOpen) open = fenceAfterLine(before, line)
    return before !== undefined || open !== undefined
  }
}

export const withLineFeeds = (text: string) => text.replace(/\r\n?/g, '\n')

export function fenceAfter(open: Fence, text: string): Fence {
  return withLineFeeds(text).split('\n').reduce(fenceAfterLine, open)
}

/** The content of each paragraph of a segment's text. There is always at least one. */
export function readParagraphs(schema: Schema, text: string, fence?: Fence): Fragment[] {
  const isCode = trackFences(fence)
  const nodesOf = (line: string) =>
    isCode(line) ? textNodes(schema, line) : readLine(schema, line).content

  return withLineFeeds(text)
    .split('\n\n')
    .map((paragraph) => joinLines(schema, paragraph.split('\n').map(nodesOf)))
}

/** The text of a segment. Lines that still read as in `storedText` keep their exact writing. */
export function writeParagraphs(
  schema: Schema,
  paragraphs: Fragment[],
  storedText = '',
  fence?: Fence,
): string {
  const dialect: Dialect = {
    risky: RISKY,
    read: (line) => (FENCE.test(line) ? undefined : readLine(schema, line)),
  }
  const keyOf = (line: Fragment) => JSON.stringify(line.toJSON())
  const readStoredLines = () =>
    new Map(
      withLineFeeds(storedText)
        .split('\n')
        .map((line) => [keyOf(readLine(schema, line)), line]),
    )
  let storedLines: Map<string, string> | undefined
  const isCode = trackFences(fence)

  function writeLine(line: Fragment): string {
    const unchecked = writeUnchecked(line)
    // The markers of a struck "~" look like a fence too, but were not typed as one.
    const unmarked = line.content.every((node) => node.marks.length === 0)
    if (isCode(unchecked, unmarked)) return unchecked
    storedLines ??= readStoredLines()
    return storedLines.get(keyOf(line)) ?? writeInline(line, dialect)
  }

  return paragraphs
    .map((paragraph) => splitLines(paragraph).map(Fragment.fromArray).map(writeLine).join('\n'))
    .join('\n\n')
}
