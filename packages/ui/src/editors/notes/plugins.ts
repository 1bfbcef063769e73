/*
 * Turns keys, typed text, pastes and composition events into transactions on the notes. The input
 * handlers and the rules plugin share one `composing` flag: while it is on, typed text is not
 * checked for a prefix and the rules hold back. Once it is off, a marked empty transaction makes
 * them catch up.
 */
import { baseKeymap } from '@tiptap/pm/commands'
import { history, redo, undo } from '@tiptap/pm/history'
import { keymap } from '@tiptap/pm/keymap'
import { Plugin } from '@tiptap/pm/state'
import {
  breakLine,
  enterCommand,
  mergeBackward,
  mergeForward,
  pasteTransaction,
  prefixTransaction,
} from './commands.ts'
import { type NotesRules, notesRulesPlugin, SYNC_META } from './rules.ts'

/** Everything that decides what keys, pastes and compositions do to the notes. */
export function notesPlugins(options: Omit<NotesRules, 'isComposing'>): Plugin[] {
  // Stays on a moment past the composition's end, because its final text is read only after that.
  let composing = false
  let settling: ReturnType<typeof setTimeout> | undefined

  const input = new Plugin({
    props: {
      handleTextInput(view, _from, _to, text) {
        const prefix = composing ? null : prefixTransaction(view.state, text)
        if (prefix) view.dispatch(prefix)
        return prefix !== null
      },

      handlePaste(view, event, { content }) {
        const text =
          event.clipboardData?.getData('text/plain') || content.textBetween(0, content.size, '\n')
        view.dispatch(pasteTransaction(view.state, text, options.maxChars()))
        return true
      },

      handleDOMEvents: {
        compositionstart() {
          // A new composition cancels the pending timer, which would otherwise turn the flag off
          // in its middle.
          clearTimeout(settling)
          composing = true
        },
        compositionend(view) {
          settling = setTimeout(() => {
            // Must come before the dispatch, because the rules ask for the flag while they handle
            // that transaction.
            composing = false
            if (view.isDestroyed) return
            view.dispatch(view.state.tr.setMeta(SYNC_META, true).setMeta('addToHistory', false))
          })
        },
      },
    },
  })

  const keys = keymap({
    Enter: enterCommand(options.mintId),
    'Shift-Enter': breakLine,
    'Mod-Enter': breakLine,
    Backspace: mergeBackward,
    'Mod-Backspace': mergeBackward,
    'Shift-Backspace': mergeBackward,
    Delete: mergeForward,
    'Mod-Delete': mergeForward,
    'Mod-z': undo,
    'Shift-Mod-z': redo,
    'Mod-y': redo,
  })

  const rules = notesRulesPlugin({ ...options, isComposing: () => composing })
  // `keys` goes before the base keymap, whose binding for a key runs only if the command here
  // returns false.
  return [keys, keymap(baseKeymap), history(), rules, input]
}
