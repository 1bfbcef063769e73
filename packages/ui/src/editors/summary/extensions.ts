import { type Extensions, InputRule, textblockTypeInputRule } from '@tiptap/core'
import { Blockquote } from '@tiptap/extension-blockquote'
import { CodeBlock } from '@tiptap/extension-code-block'
import { Document } from '@tiptap/extension-document'
import { Heading } from '@tiptap/extension-heading'
import { HorizontalRule } from '@tiptap/extension-horizontal-rule'
import { ListKit, OrderedList, TaskItem } from '@tiptap/extension-list'
import { Paragraph } from '@tiptap/extension-paragraph'
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import { Dropcursor, Gapcursor, UndoRedo } from '@tiptap/extensions'
import { Plugin, type Selection } from '@tiptap/pm/state'
import { inlineExtensions } from '../markdown/marks.ts'

const isOnOwnLine = ({ $from }: Selection) => $from.depth === 1 && $from.parent.content.size === 0

/** A fence's label is free text, which as a class could call up any of the application's styles. */
const LabelledCodeBlock = CodeBlock.extend({
  // The toolkit makes a block of all that comes from a code editor, also in a sentence or a table.
  addProseMirrorPlugins() {
    return (this.parent?.() ?? []).map((pasting) => {
      const handlePaste: typeof pasting.props.handlePaste = (view, event, slice) =>
        isOnOwnLine(view.state.selection) &&
        pasting.props.handlePaste?.call(pasting, view, event, slice)
      return new Plugin({ props: { handlePaste } })
    })
  },
  addAttributes: () => ({
    language: {
      default: null,
      parseHTML: (element) => element.firstElementChild?.getAttribute('data-language') ?? null,
      rendered: false,
    },
  }),
  renderHTML: ({ node }) => ['pre', ['code', { 'data-language': node.attrs.language }, 0]],
})

// "# x" and "1) x" are typed for what Markdown reads them as. As text they would need a backslash.
const SummaryHeading = Heading.configure({ levels: [2, 3, 4] }).extend({
  addInputRules() {
    return this.options.levels.map((level) => {
      const find = new RegExp(`^#{1,${level}}\\s$`)
      return textblockTypeInputRule({ find, type: this.type, getAttributes: { level } })
    })
  },
})
const SummaryOrderedList = OrderedList.extend({
  addInputRules() {
    return (this.parent?.() ?? []).map((rule) => ({ ...rule, find: /^(\d+)[.)]\s$/ }))
  },
  // The toolkit reads pasted numbers in its own way, which cuts a sentence or a table in two.
  addProseMirrorPlugins: () => [],
})
const SummaryTaskItem = TaskItem.extend({
  addInputRules() {
    // In "- [ ] x" the dash has already begun a list, out of which the box takes its item.
    const inList = new InputRule({
      find: /^\[([ xX])\]\s$/,
      handler({ range, match, chain }) {
        const item = chain().deleteRange(range).lift('bulletList')
        if (!item.wrapIn('taskItem', { checked: match[1] !== ' ' }).run()) return null
      },
    })
    return [...(this.parent?.() ?? []), inList]
  },
}).configure({ nested: true, a11y: { checkboxLabel: (item) => item.child(0).textContent } })

export const summaryExtensions: Extensions = [
  Document,
  Paragraph,
  ...inlineExtensions,
  SummaryHeading,
  Blockquote,
  LabelledCodeBlock,
  HorizontalRule,
  SummaryOrderedList,
  SummaryTaskItem,
  ListKit.configure({ orderedList: false, taskItem: false }),
  Table.configure({ resizable: false }),
  TableRow,
  // A Markdown cell cannot hold lists or code blocks.
  TableHeader.extend({ content: 'paragraph+' }),
  TableCell.extend({ content: 'paragraph+' }),
  UndoRedo,
  Dropcursor,
  Gapcursor,
]
