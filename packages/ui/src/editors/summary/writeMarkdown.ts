/*
 * Turns a document into Markdown that reads back as the same blocks. Each block is written as a
 * string, containers prefix or indent the strings of their children, and blocks that come out
 * empty are left out. Text goes through the shared inline writer, which is given the risky
 * characters and a way to read an attempt back with the reader's own parser, in the setting where
 * the text will stand.
 */
import { Fragment, type Node, type Schema } from '@tiptap/pm/model'
import type { Token } from 'markdown-it'
import { joinLines, splitLines } from '../document.ts'
import { readInline } from '../markdown/readInline.ts'
import { backticksAround } from '../markdown/styledText.ts'
import { writeInline } from '../markdown/writeInline.ts'
import { parser, TASK_BOX } from './readMarkdown.ts'

/**
 * A colon counts only before "//", and a dot or closing bracket only after digits that start a
 * line, as in "10.".
 */
const RISKY = /[\\`*_~[\]!<>&#+=|-]|:(?=\/\/)|(?<=^\d+)[.)]/gm
const ALIGNMENT_RULES: Record<string, string> = { left: ':---', center: ':---:', right: '---:' }

/** The lines of the blocks, less the blank ones and the outer spaces, which Markdown cannot hold. */
function visibleLines(blocks: readonly Node[]): (readonly Node[])[] {
  return blocks
    .flatMap((block) => splitLines(block.content))
    .flatMap((nodes) => {
      const text = nodes.map((node) => node.text).join('')
      const from = text.search(/\S/)
      // Offsets in the string serve as positions in the fragment, as text takes one position per
      // UTF-16 unit: "  ab " is cut from 2 to 4.
      return from < 0 ? [] : [Fragment.fromArray(nodes).cut(from, text.trimEnd().length).content]
    })
}

function onOneLine(schema: Schema, blocks: readonly Node[]): Fragment {
  // Pasted code has its line feeds within its text.
  const flat = ({ textContent, marks }: Node) =>
    schema.text(textContent.replaceAll('\n', ' '), marks)
  // Each line brings a space in front and the cut removes the first one, so the lines "a" and "b"
  // become "a b".
  return Fragment.fromArray(
    visibleLines(blocks).flatMap((line) => [schema.text(' '), ...line.map(flat)]),
  ).cut(1)
}

function writeText(
  schema: Schema,
  content: Fragment,
  parse: (markdown: string) => Token | undefined,
) {
  if (content.size === 0) return ''
  return writeInline(content, {
    risky: RISKY,
    read(markdown) {
      const inline = parse(markdown)
      return inline && readInline(schema, inline)
    },
  })
}

/** The text of the Markdown's only block, provided that block is of the given type. */
function onlyBlock(markdown: string, type: string): Token | undefined {
  const tokens = parser.parse(markdown, {})
  // A single paragraph or heading is three tokens: opening, inline and closing. More tokens mean
  // that the text broke out of its block.
  return tokens.length === 3 && tokens[0]?.type === type ? tokens[1] : undefined
}

function writeParagraph(paragraph: Node): string {
  const { schema } = paragraph.type
  const content = joinLines(schema, visibleLines([paragraph]))
  return writeText(schema, content, (markdown) => onlyBlock(markdown, 'paragraph_open'))
}

function writeHeading(heading: Node): string {
  const { schema } = heading.type
  // The prefix is part of what is tried, because a heading drops a closing run of "#": "## a #"
  // would read back as "a".
  const prefix = `${'#'.repeat(heading.attrs.level)} `
  const content = onOneLine(schema, [heading])
  const text = writeText(schema, content, (markdown) =>
    onlyBlock(prefix + markdown, 'heading_open'),
  )
  // An empty heading yields an empty string, which the callers filter out.
  return text && prefix + text
}

function writeCell(cell: Node): string {
  const { schema } = cell.type
  const content = onOneLine(schema, cell.children)
  const text = writeText(schema, content, (markdown) => parser.parseInline(markdown, {})[0])
  // Comes last and covers code too, since a table row is split at its pipes before the inline text
  // is read.
  return text.replaceAll('|', '\\|')
}

function writeTable({ children, firstChild }: Node): string {
  // Alignment is taken from the first row alone; the rules then go in as the second line, where
  // Markdown expects them.
  const rules = firstChild?.children.map((cell) => ALIGNMENT_RULES[cell.attrs.align] ?? '---') ?? []
  return children
    .map((row) => row.children.map(writeCell))
    .toSpliced(1, 0, rules)
    .map((row) => `| ${row.join(' | ')} |`)
    .join('\n')
}

function writeCode({ textContent, attrs }: Node): string {
  const fence = backticksAround(textContent, 3)
  // The label of a fence made of backticks cannot contain a backtick itself.
  return `${fence}${String(attrs.language ?? '').replaceAll('`', '')}\n${textContent}\n${fence}`
}

function writeItem(item: Node, marker: string): string {
  let text = writeParagraph(item.child(0))
  if (item.type.name === 'taskItem') text = `[${item.attrs.checked ? 'x' : ' '}] ${text}`.trimEnd()
  // Behind a bullet these would turn into a task or a rule.
  else if (marker === '- ' && (TASK_BOX.test(text) || /^-[- ]*$/m.test(text))) text = `\\${text}`

  const [below, ...further] = item.children.slice(1).map(writeBlock).filter(Boolean)
  if (below) {
    // Only such a list may start right under a paragraph, and nothing may wait after an empty one.
    const tight = text === '' || /^(-|1\.) \S/.test(below)
    text = [text + (tight ? '\n' : '\n\n') + below, ...further].join('\n\n')
  }
  const indent = ' '.repeat(marker.length)
  // Lines below the first are indented by the width of the marker, 2 for "- " and 4 for "10. ",
  // while blank lines stay bare. The last step removes the space behind a marker whose first line
  // is empty.
  return (marker + text.replace(/\n(?=[^\n])/g, `\n${indent}`)).replace(/^(\S+) (?=\n|$)/, '$1')
}

function writeBlock(block: Node): string {
  switch (block.type.name) {
    case 'heading':
      return writeHeading(block)
    case 'codeBlock':
      return writeCode(block)
    case 'horizontalRule':
      return '---'
    case 'blockquote':
      // Lines with text get their mark first, then the blank ones between: "a", blank, "b" becomes
      // "> a", ">", "> b".
      return writeMarkdown(block)
        .replace(/(^|\n)(?=[^\n])/g, '$1> ')
        .replace(/\n(?=\n)/g, '\n>')
    case 'bulletList':
    case 'taskList':
      return block.children.map((item) => writeItem(item, '- ')).join('\n')
    case 'orderedList':
      return block.children
        .map((item, index) => writeItem(item, `${block.attrs.start + index}. `))
        .join('\n')
    case 'table':
      return writeTable(block)
    default:
      return writeParagraph(block)
  }
}

export function writeMarkdown(doc: Node): string {
  // A bullet list next to a task list merges with it in Markdown, as both use "-"; the reader
  // parts them again by their boxes.
  return doc.children.map(writeBlock).filter(Boolean).join('\n\n')
}
