/*
 * Edits one speaker's name in a combobox that suggests attendees. What is typed lives in local
 * state over the stored name, and Enter, a picked suggestion, leaving the field and its removal
 * all end in commit, which decides whether there is anything to send. A name beyond the limit is
 * not sent but kept with an error, and a module-level map carries it over to the next time the
 * field is mounted.
 */
import { classNames } from '@kelo/ui'
import { SPEAKER_NAME_MAX } from '@kelo/validation'
import { type KeyboardEvent, useId, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { foldLetters } from '../../../../../../shared/foldLetters.ts'
import { DEFAULT_SPEAKER_NAME } from '../../../../../../shared/meetings/nextSpeaker.ts'
import { ErrorLine } from '../../../../components/ErrorLine.tsx'
import { isLeft, useRemoval } from '../../../../components/inlineField/leaving.ts'
import { useHangBelow } from '../../../../components/overlay/useHangBelow.ts'
import { onPress } from '../../../../components/tags/TagInput.tsx'
import { tipIfClipped } from '../../../../components/tooltip/tip.ts'

const SPEAKER_SUGGEST_MAX = 8

function suggestNames(attendees: readonly string[], stored: string, text: string): string[] {
  const entered = text.trim()
  // An untouched name would match only itself, so it counts as an empty query and brings up all
  // the other attendees. With "Anna" stored, "Anna" lists everyone else, while "An" lists the
  // names containing it, "Anna" included.
  const query = entered === stored ? '' : foldLetters(entered)
  return attendees
    .filter((name) => name !== entered && foldLetters(name).includes(query))
    .slice(0, SPEAKER_SUGGEST_MAX)
}

/**
 * A name of exactly the maximum length still passes.
 */
const isTooLong = (name: string) => name.length > SPEAKER_NAME_MAX

/** Names that are too long to be stored, until the user comes back and shortens them. */
const overlongNames = new Map<string, string>()

interface SpeakerNameProps {
  /** Tells the speaker from those of any meeting. */
  speakerKey: string
  name: string
  attendees: readonly string[]
  onRename: (name: string) => Promise<unknown>
}

/** A speaker's name, edited in place and saved when the focus leaves it. */
export function SpeakerName({ speakerKey, name, attendees, onRename }: SpeakerNameProps) {
  const { t } = useTranslation(['meetingDetail', 'validation'])
  const listId = useId()
  // Null while the field follows the stored name.
  const [typed, setTyped] = useState(overlongNames.get(speakerKey) ?? null)
  const [open, setOpen] = useState(false)
  // An index into the suggestions, with -1 for none.
  const [highlight, setHighlight] = useState(-1)
  /** The name on its way to the store, which Enter, leaving and removal may each want to send. */
  const sent = useRef('')

  const text = typed ?? name
  const suggestions = suggestNames(attendees, name, text)
  const listed = open && suggestions.length > 0
  // Judges only what was typed. The stored name raises no error here.
  const tooLong = typed !== null && isTooLong(typed.trim())

  function closeList() {
    setOpen(false)
    setHighlight(-1)
  }

  // Takes the text as an argument because a name picked just now is not yet in this render's
  // state.
  async function commit(entered = text) {
    closeList()
    const next = entered.trim()
    // An empty or unchanged name is no rename, so the field returns to the stored one.
    if (next === '' || next === name) return setTyped(null)
    // An overlong name stays in the field for correction. One already on its way is not sent again
    // when a blur or removal follows Enter.
    if (isTooLong(next) || next === sent.current) return
    sent.current = next
    await onRename(next)
    // Cleared once settled, so the same name can be tried again after a refusal.
    sent.current = ''
    // Stored or refused, the store has the last word, unless a new edit has begun.
    setTyped((current) => (current === entered ? null : current))
  }

  useRemoval(() => {
    // Has to happen here, as commit refuses an overlong name and the typed state is about to be
    // lost.
    if (tooLong) overlongNames.set(speakerKey, text)
    else overlongNames.delete(speakerKey)
    if (typed !== null) void commit()
  })

  /** The field keeps the focus. */
  function finishWith(picked: string) {
    setTyped(picked)
    void commit(picked)
  }

  function handleKey(event: KeyboardEvent) {
    // While an input method is composing, Enter and the arrows belong to it.
    if (event.nativeEvent.isComposing) return
    // With no highlight the lookup gives undefined, and the typed text is used.
    if (event.key === 'Enter') finishWith(suggestions[highlight] ?? text)
    else if (event.key === 'Escape') {
      // Dropping the text keeps the later blur from saving it.
      setTyped(null)
      closeList()
    } else if (suggestions.length > 0 && (event.key === 'ArrowDown' || event.key === 'ArrowUp')) {
      // Otherwise the arrows would also move the caret within the text.
      event.preventDefault()
      setOpen(true)
      // With three names, up from 0 or from -1 gives 2, and up from 2 gives 1. Down from -1 gives
      // 0, and down from 2 wraps to 0.
      const previous = (highlight > 0 ? highlight : suggestions.length) - 1
      setHighlight(event.key === 'ArrowUp' ? previous : (highlight + 1) % suggestions.length)
    }
  }

  return (
    <>
      <input
        role="combobox"
        value={text}
        spellCheck={false}
        aria-label={t('speakerNameLabel')}
        aria-invalid={tooLong}
        aria-autocomplete="list"
        aria-expanded={listed}
        aria-controls={listed ? listId : undefined}
        aria-activedescendant={suggestions[highlight] && `${listId}-${highlight}`}
        {...tipIfClipped(text)}
        onFocus={({ target }) => {
          // A default name is selected whole, so that typing replaces it.
          if (DEFAULT_SPEAKER_NAME.test(text)) target.select()
          setOpen(true)
        }}
        onClick={() => setOpen(true)}
        onChange={(event) => {
          setTyped(event.target.value)
          setOpen(true)
          // The list changes with the text, so an old index could point at another name.
          setHighlight(-1)
        }}
        onKeyDown={handleKey}
        onBlur={(event) => isLeft(event) && commit()}
      />
      {listed && (
        <Suggestions id={listId} names={suggestions} highlight={highlight} onPick={finishWith} />
      )}
      <ErrorLine
        text={tooLong && t('validation:validation.tooLong', { count: SPEAKER_NAME_MAX })}
      />
    </>
  )
}

interface SuggestionsProps {
  id: string
  names: readonly string[]
  highlight: number
  onPick: (name: string) => void
}

/**
 * Names act on mouse down, and neither the list nor its options are tab stops. Option ids are
 * built from the list's id and the index, matching the input's aria-activedescendant.
 */
function Suggestions({ id, names, highlight, onPick }: SuggestionsProps) {
  const { t } = useTranslation('meetingDetail')
  const list = useRef<HTMLDivElement>(null)
  useHangBelow(list, { gap: 4, align: 'start' })
  return (
    <div
      ref={list}
      id={id}
      role="listbox"
      className="tag-suggest"
      tabIndex={-1}
      aria-label={t('speakerNameLabel')}
      onMouseDown={onPress()}
    >
      {names.map((name, index) => (
        <button
          key={name}
          id={`${id}-${index}`}
          type="button"
          role="option"
          className={classNames('tag-suggest-item', index === highlight && 'hl')}
          tabIndex={-1}
          aria-selected={index === highlight}
          onMouseDown={onPress(() => onPick(name))}
        >
          <span className="ellipsis">{name}</span>
        </button>
      ))}
    </div>
  )
}
