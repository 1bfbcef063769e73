import { useLayoutEffect, useRef, useState } from 'react'
import { useRemoval } from '../inlineField/leaving.ts'
import { withAddedTag, withRenamedTag } from './tagRules.ts'

/** The one open input: it renames the tag `renaming`, or adds a tag when there is none. */
interface Draft {
  renaming: string | null
  text: string
}

const NEW_TAG: Draft = { renaming: null, text: '' }

/** The editor's mode and its open input. Every action reports at most one new list. */
export function useTagEditing(tags: readonly string[], onChange?: (tags: string[]) => void) {
  const [editing, setEditing] = useState(false)
  const [draft, setDraft] = useState<Draft | null>(null)

  // When the focused control is about to go, the add button takes over for the keyboard.
  const addButton = useRef<HTMLButtonElement>(null)
  const handOverFocus = useRef(false)
  useLayoutEffect(() => {
    if (handOverFocus.current) addButton.current?.focus()
    handOverFocus.current = false
  })

  function withDraft() {
    if (!draft) return tags
    const { renaming, text } = draft
    return renaming === null ? withAddedTag(tags, text) : withRenamedTag(tags, renaming, text)
  }

  function settle(list: readonly string[], nextDraft: Draft | null = null) {
    if (list !== tags) onChange?.([...list])
    setDraft(nextDraft)
  }

  useRemoval(() => settle(withDraft()))

  function settleAndRefocus(list: readonly string[]) {
    if (draft) handOverFocus.current = true
    else addButton.current?.focus()
    settle(list)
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
      settle(withDraft())
      setEditing(false)
    },
    startAdding: () => settle(withDraft(), NEW_TAG),
    startRenaming: (tag: string) => settle(withDraft(), { renaming: tag, text: tag }),
    pickSuggestion: (tag: string) => settleAndRefocus(withAddedTag(tags, tag)),
    remove: (tag: string) => settleAndRefocus(withDraft().filter((other) => other !== tag)),
    input: {
      value: draft?.text ?? '',
      onType: (text: string) => setDraft(draft && { ...draft, text }),
      onEnter: () => settleAndRefocus(withDraft()),
      onEscape: () => settleAndRefocus(tags),
      onLeave: () => settle(withDraft()),
    },
  }
}
