import { TAG_MAX } from '@kelo/validation'
import { type MouseEvent, useEffect, useMemo, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useAppState } from '../../state/useApp.ts'
import { isLeft } from '../inlineField/leaving.ts'
import { useEscape } from '../overlay/dismissal.ts'
import { useHangBelow } from '../overlay/useHangBelow.ts'
import { distinctTagsByFrequency, suggestTags, type Tags } from './tagRules.ts'

/**
 * A handler for the press of a control that acts while an input is open. Left alone, the press
 * would first close the input and shift the row from under the pointer.
 */
export function onPress(act?: () => void) {
  return (event: MouseEvent) => {
    event.preventDefault()
    if (event.button === 0) act?.()
  }
}

interface TagInputProps {
  label: string
  placeholder?: string
  value: string
  onType: (text: string) => void
  onEnter: () => void
  onEscape: () => void
  onLeave: () => void
}

export function TagInput(props: TagInputProps) {
  const { label, placeholder, value, onType, onEnter, onEscape, onLeave } = props
  const input = useRef<HTMLInputElement>(null)
  useEffect(() => input.current?.focus(), [])
  useEscape(onEscape)
  return (
    <input
      ref={input}
      className="tag-input"
      aria-label={label}
      placeholder={placeholder}
      value={value}
      maxLength={TAG_MAX}
      onChange={(event) => onType(event.target.value)}
      onBlur={(event) => isLeft(event) && onLeave()}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
        // Or the same key would go on to press the button that takes the focus.
        event.preventDefault()
        onEnter()
      }}
    />
  )
}

interface TagSuggestionsProps {
  listed: readonly string[]
  more: number
  onPick: (tag: string) => void
}

function TagSuggestions({ listed, more, onPick }: TagSuggestionsProps) {
  const { t } = useTranslation('tagEditor')
  const list = useRef<HTMLDivElement>(null)
  useHangBelow(list, { gap: 4, align: 'start' })
  if (listed.length === 0) return null
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only keeps the focus in the input
    <div ref={list} className="tag-suggest" tabIndex={-1} onMouseDown={onPress()}>
      {listed.map((tag) => (
        <button
          key={tag}
          type="button"
          className="tag-suggest-item"
          tabIndex={-1}
          onMouseDown={onPress(() => onPick(tag))}
        >
          <span className="ellipsis">{tag}</span>
        </button>
      ))}
      {more > 0 && <div className="tag-suggest-more">{t('moreCount', { count: more })}</div>}
    </div>
  )
}

interface NewTagInputProps extends Omit<TagInputProps, 'label' | 'placeholder'> {
  /** Those that the meeting has. */
  tags: Tags
  onPick: (tag: string) => void
}

/** The input for one more tag, with the tags of other meetings on offer. */
export function NewTagInput({ tags, onPick, ...input }: NewTagInputProps) {
  const { t } = useTranslation('tagEditor')
  const meetings = useAppState((state) => state.meetings)
  const allTags = useMemo(() => distinctTagsByFrequency(meetings), [meetings])
  return (
    <div className="tag-add-wrap">
      <TagInput
        label={t('addAria')}
        placeholder={t(allTags.length > 0 ? 'addPlaceholderPick' : 'addPlaceholder')}
        {...input}
      />
      <TagSuggestions {...suggestTags(allTags, tags, input.value)} onPick={onPick} />
    </div>
  )
}
