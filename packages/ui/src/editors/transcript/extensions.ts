/*
 * Builds the extension lists for the two kinds of transcript editor: running text, and turns with
 * a label each. Both share one paragraph node, which carries the attributes of its segment and
 * brings a plugin that repairs them after a change, so pasted paragraphs may arrive without an id.
 * The text id and the meeting's end come in as functions, so that a later value is seen without a
 * new editor.
 */
import { type Editor, Extension, type Extensions, type NodeViewRenderer } from '@tiptap/core'
import { Document } from '@tiptap/extension-document'
import { Paragraph } from '@tiptap/extension-paragraph'
import { Dropcursor, UndoRedo } from '@tiptap/extensions'
import { keymap } from '@tiptap/pm/keymap'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { inlineExtensions } from '../markdown/marks.ts'
import { copiedAttribute, turnClipboard } from './clipboard.ts'
import { crossGap, glueBackward, glueForward, splitTurn } from './commands.ts'
import { identifyRuns, turnOf } from './runs.ts'
import { type Labels, labelNodeView, plainNodeView } from './views.ts'

const identifiedRuns = () =>
  new Plugin({
    appendTransaction(transactions, before, after) {
      if (!transactions.some((tr) => tr.docChanged)) return null
      const { tr } = after
      // The old first paragraph stands in front of the new first run. If everything is replaced by
      // pasted paragraphs without attributes, they form one run with a null id, which gets a new
      // id but the old speaker and timecode.
      identifyRuns(tr, turnOf(before.doc.child(0)))
      return tr.docChanged ? tr : null
    },
  })

/** `textId` names the text, see `TranscriptOptions`. */
const turnParagraph = (textId: () => string) =>
  Paragraph.extend({
    addAttributes: () => ({
      segmentId: copiedAttribute('segmentId', textId),
      speakerId: copiedAttribute('speakerId', textId),
      tc: copiedAttribute('tc', textId),
    }),
    // A pasted table becomes a paragraph for each row.
    parseHTML: () => [{ tag: 'p' }, { tag: 'tr' }],
    // The toolkit's "make this a paragraph" shortcut has nothing to do here.
    addKeyboardShortcuts: () => ({}),
    addProseMirrorPlugins: () => [identifiedRuns(), turnClipboard()],
  })

const common: Extensions = [Document, ...inlineExtensions, UndoRedo, Dropcursor]

/** In running text the browser's own arrows stop at the space between two paragraphs. */
const ArrowsAcrossGaps = Extension.create({
  name: 'arrowsAcrossGaps',
  // The commands act only at a paragraph's edge and elsewhere return false, which leaves the key
  // to the browser. With "ab" in the first paragraph, the caret goes from position 3 to 5, over
  // one closing and one opening token.
  addProseMirrorPlugins: () =>
    ['', 'Ctrl-', 'Alt-'].map((byWord) =>
      keymap({
        [`${byWord}ArrowLeft`]: crossGap(-1, false),
        [`${byWord}ArrowRight`]: crossGap(1, false),
        [`${byWord}Shift-ArrowLeft`]: crossGap(-1, true),
        [`${byWord}Shift-ArrowRight`]: crossGap(1, true),
      }),
    ),
})

export function plainExtensions(
  variant: 'plain' | 'note',
  textId: () => string,
  isPlainText = false,
): Extensions {
  const addNodeView =
    (): NodeViewRenderer =>
    ({ node }) =>
      plainNodeView(node, variant === 'plain')
  // Without the mark extensions the schema has no bold or the like, so no paste can bring it in.
  const inline = isPlainText ? common.filter(({ type }) => type !== 'mark') : common
  return [...inline, turnParagraph(textId).extend({ addNodeView }), ArrowsAcrossGaps]
}

function activeLine(editor: Editor): Plugin {
  return new Plugin({
    props: {
      decorations({ doc, selection: { $from, empty } }) {
        if (!editor.isFocused || !empty || $from.depth !== 1) return null
        const line = Decoration.node($from.before(), $from.after(), { class: 'is-active' })
        return DecorationSet.create(doc, [line])
      },
    },
  })
}

export function speakerExtensions(
  labels: Labels,
  textId: () => string,
  endSec: () => number | undefined,
): Extensions {
  const TurnEditing = Extension.create({
    name: 'turnEditing',
    addProseMirrorPlugins() {
      const keys = keymap({
        // The end is asked for at each press, so a split reckons with the current one.
        Enter: (state, dispatch) => splitTurn(endSec())(state, dispatch),
        Backspace: glueBackward,
        Delete: glueForward,
      })
      return [keys, activeLine(this.editor)]
    },
  })

  return [
    ...common,
    turnParagraph(textId).extend({
      addNodeView:
        () =>
        ({ node, view }) =>
          labelNodeView(node, view, labels),
    }),
    TurnEditing,
  ]
}
