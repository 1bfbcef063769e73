import type { Extensions } from '@tiptap/core'
import { Blockquote } from '@tiptap/extension-blockquote'
import { CodeBlock } from '@tiptap/extension-code-block'
import { Document } from '@tiptap/extension-document'
import { Heading } from '@tiptap/extension-heading'
import { HorizontalRule } from '@tiptap/extension-horizontal-rule'
import { ListKit } from '@tiptap/extension-list'
import { Paragraph } from '@tiptap/extension-paragraph'
import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import { Dropcursor, Gapcursor, UndoRedo } from '@tiptap/extensions'
import { inlineExtensions } from '../markdown/marks.ts'

export const summaryExtensions: Extensions = [
  Document,
  Paragraph,
  ...inlineExtensions,
  Heading.configure({ levels: [2, 3, 4] }),
  Blockquote,
  CodeBlock,
  HorizontalRule,
  ListKit.configure({
    taskItem: { nested: true, a11y: { checkboxLabel: (item) => item.child(0).textContent } },
  }),
  Table.configure({ resizable: false }),
  TableRow,
  // A Markdown cell cannot hold lists or code blocks.
  TableHeader.extend({ content: 'paragraph+' }),
  TableCell.extend({ content: 'paragraph+' }),
  UndoRedo,
  Dropcursor,
  Gapcursor,
]
