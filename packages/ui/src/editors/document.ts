import { Fragment, type Node, type Schema } from '@tiptap/pm/model'
import { EditorState } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

export const HARD_BREAK = 'hardBreak'

export interface Block {
  node: Node
  index: number
  /** The position just before the block. */
  pos: number
}

export function blocksOf(doc: Node): Block[] {
  const blocks: Block[] = []
  doc.forEach((node, pos, index) => {
    blocks.push({ node, pos, index })
  })
  return blocks
}

/** Shows another document in a fresh state, so that undo cannot reach back to the previous one. */
export function loadDocument(view: EditorView, doc: Node): void {
  view.updateState(EditorState.create({ doc, plugins: view.state.plugins }))
}

/** The inline nodes of a block, cut at its hard breaks. */
export function splitLines(content: Fragment): Node[][] {
  const lines: Node[][] = [[]]
  for (const node of content.content) {
    if (node.type.name === HARD_BREAK) lines.push([])
    else lines.at(-1)?.push(node)
  }
  return lines
}

export function joinLines(schema: Schema, lines: (readonly Node[])[]): Fragment {
  return Fragment.fromArray(
    lines.flatMap((line, index) => (index === 0 ? line : [schema.node(HARD_BREAK), ...line])),
  )
}

/** Unmarked text as inline nodes: none for the empty text, which no node can hold. */
export function textNodes(schema: Schema, text: string): Node[] {
  return text === '' ? [] : [schema.text(text)]
}

export function describeTextbox(dom: HTMLElement, label: string | undefined, readOnly: boolean) {
  dom.setAttribute('aria-multiline', 'true')
  dom.setAttribute('aria-readonly', String(readOnly))
  if (label) dom.setAttribute('aria-label', label)
}
