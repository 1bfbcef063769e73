/*
 * Turns Markdown into a document of the given schema. The parser yields a flat list of tokens,
 * which is first nested into a tree and then read from the top down, each branch becoming one
 * node, several or none. Inline text is left to the shared inline reader. The configured parser
 * and the task box pattern are exported, so that the writer can test its output against the same
 * rules.
 */
import { guardTables } from '@kelo/validation'
import type { Attrs, Node, Schema } from '@tiptap/pm/model'
import type { Token } from 'markdown-it'
import { textNodes } from '../document.ts'
import { createParser, readInline } from '../markdown/readInline.ts'

export const parser = createParser()
guardTables(parser)

/**
 * White space or the end must follow the box, so "[x](a)" stays a link.
 */
export const TASK_BOX = /^\[([ xX])\](?:\s+|$)/

interface Branch {
  token: Token
  children: Branch[]
}

/**
 * Keeps a stack of open child lists: an opening token pushes its own list, a closing one pops it
 * and is itself dropped. A paragraph's three tokens thus become one branch with the inline token
 * as its child.
 */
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
  // Parses the rest anew, because the existing children were made from the text with its box: "[x]
  // **a**" is parsed again as "**a**".
  inline.children = parser.parseInline(inline.content.slice(box[0].length), {})[0]?.children ?? []
  return box[1] !== ' '
}

export function readMarkdown(schema: Schema, markdown: string): Node {
  /** Puts an empty paragraph first where the node has to begin with one and does not. */
  function container(name: string, attrs: Attrs | null, content: Node[]): Node {
    // createAndFill gives null when no filling can make the content fit; schema.node then throws
    // with the reason.
    return schema.nodes[name]?.createAndFill(attrs, content) ?? schema.node(name, attrs, content)
  }

  const readAll = (branches: Branch[]): Node[] => branches.flatMap(read)
  const textOf = ({ children }: Branch) => readInline(schema, children[0]?.token)

  /** Markdown may mix tasks and plain items in one list; here each stretch is a list of its own. */
  function readBullets(items: Branch[]): Node[] {
    const lists: { name: string; items: Node[] }[] = []
    for (const item of items) {
      // Has to come before the item's children are read below, since it replaces the inline
      // children that the box is part of.
      const checked = takeTaskBox(item)
      const name = checked === undefined ? 'bulletList' : 'taskList'
      // Two tasks followed by a plain item give a task list of two and a bullet list of one.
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
        // Levels are held between 2 and 4, so h1 becomes 2 and h6 becomes 4.
        const level = Math.min(4, Math.max(2, Number(token.tag.slice(1))))
        return schema.node('heading', { level }, textOf(branch))
      }
      case 'fence':
      case 'code_block': {
        // Drops just the line feed that ends the last line; a blank line at the end of the code
        // survives.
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
        // The parser states alignment as a style such as "text-align:right". A missing style
        // becomes the string "null", which matches nothing.
        const align = /left|center|right/.exec(String(token.attrGet('style')))?.[0] ?? null
        const text = schema.node('paragraph', null, textOf(branch))
        return schema.node(token.tag === 'th' ? 'tableHeader' : 'tableCell', { align }, text)
      }
      default:
        // Wrappers such as a table's head and body vanish here, and their rows move up into the
        // table.
        return readAll(children)
    }
  }

  return container('doc', null, readAll(toTree(parser.parse(markdown, {}))))
}
