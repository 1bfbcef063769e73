import { useLayoutEffect, useRef, useState } from 'react'
import { useRemoval } from '../inlineField/leaving.ts'
import { type TagChange, type Tags, withAddedTag, withRenamedTag } from './tagRules.ts'

/** The one open input: it renames the tag `renaming`, or adds a tag when there is none. */
interface Draft {
  renaming: string | null
  text: string
}

const NEW_TAG: Draft = { renaming: null, text: '' }

/** The editor's mode and its open input. Every action reports at most one change. */
export function useTagEditing(tags: Tags, onChange?: (change: TagChange) => void) {
  const [editing, setEditing] = useState(false)
  const [draft, setDraft] = useState<Draft | null>(null)

  // When the focused control is about to go, the add button takes over for the keyboard.
  const addButton = useRef<HTMLButtonElement>(null)
  const handOverFocus = useRef(false)
  useLayoutEffect(() => {
    if (handOverFocus.current) addButton.current?.focus()
    handOverFocus.current = false
  })

  function withDraft(list: Tags) {
    if (!draft) return list
    const { renaming, text } = draft
    return renaming === null ? withAddedTag(list, text) : withRenamedTag(list, renaming, text)
  }

  function settle(change: TagChange, nextDraft: Draft | null = null) {
    if (change(tags) !== tags) onChange?.(change)
    setDraft(nextDraft)
  }

  useRemoval(() => settle(withDraft))

  function settleAndRefocus(change: TagChange) {
    if (draft) handOverFocus.current = true
    else addButton.current?.focus()
    settle(change)
  }

  return {
    editing,
    draft,
    addButton,
    startEditing() {
      setEditing(true)
      if (tags.length === 0) setDraft(NEW_TAG)
    },
    finishEditing() {
      settle(withDraft)
      setEditing(false)
    },
    startAdding: () => settle(withDraft, NEW_TAG),
    startRenaming: (tag: string) => settle(withDraft, { renaming: tag, text: tag }),
    pickSuggestion: (tag: string) => settleAndRefocus((list) => withAddedTag(list, tag)),
    remove: (tag: string) =>
      settleAndRefocus((list) => withDraft(list).filter((other) => other !== tag)),
    input: {
      value: draft?.text ?? '',
      onType: (text: string) => setDraft(draft && { ...draft, text }),
      onEnter: () => settleAndRefocus(withDraft),
      onEscape: () => settleAndRefocus((list) => list),
      onLeave: () => settle(withDraft),
    },
  }
}
