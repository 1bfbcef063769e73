/*
 * Shows tags as a row of chips that can switch into editing. `useTagEditing` holds the mode and
 * the draft, and the component draws what they call for: a draft that renames a tag puts the input
 * in place of that chip, and a draft for a new tag puts it at the end of the row.
 */
import { Icon } from '@kelo/ui'
import { TAGS_MAX_COUNT } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { tipReason } from '../tooltip/tip.ts'
import { EditableTagChip, TagChip } from './TagChip.tsx'
import { NewTagInput, onPress, TagInput } from './TagInput.tsx'
import type { TagChange, Tags } from './tagRules.ts'
import { useTagEditing } from './useTagEditing.ts'

interface TagEditorProps {
  tags: Tags
  /** Without it the row is read-only. */
  onChange?: (change: TagChange) => void
  onTagClick?: (tag: string) => void
}

/**
 * The keys are also the translation keys of the button's text.
 */
const MANAGE_BUTTONS = {
  done: { className: 'tag-manage done', icon: 'check', size: 13 },
  edit: { className: 'tag-manage', icon: 'edit', size: 12 },
  addTag: { className: 'tag-add', icon: 'plus', size: 12 },
} as const

export function TagEditor({ tags, onChange, onTagClick }: TagEditorProps) {
  const { t } = useTranslation('tagEditor')
  const editor = useTagEditing(tags, onChange)
  const { draft } = editor
  // The mode alone is not enough: a row that loses `onChange` while editing must show plain chips
  // at once.
  const editing = editor.editing && onChange !== undefined

  function chip(tag: string) {
    if (!editing) return <TagChip key={tag} tag={tag} onClick={onTagClick} />
    if (draft?.renaming === tag)
      return <TagInput key={tag} label={t('renameAria')} {...editor.input} />
    return (
      <EditableTagChip
        key={tag}
        tag={tag}
        onRename={editor.startRenaming}
        onRemove={editor.remove}
      />
    )
  }

  function addControl() {
    // Only a draft for a new tag has null here. With no draft the left side is undefined, and the
    // add button is drawn, so a loose comparison would open the input unasked.
    if (draft?.renaming === null) {
      return <NewTagInput {...editor.input} tags={tags} onPick={editor.pickSuggestion} />
    }
    const full = tags.length >= TAGS_MAX_COUNT
    // At the limit both the press and the click get no action, while the button can still take the
    // focus and give the reason in its tip.
    const start = full ? undefined : editor.startAdding
    return (
      <button
        ref={editor.addButton}
        type="button"
        className="tag-add"
        aria-disabled={full || undefined}
        {...tipReason(full ? t('limit', { max: TAGS_MAX_COUNT }) : null)}
        onMouseDown={onPress(start)}
        onClick={start}
      >
        <Icon name="plus" size={12} /> {t('addTagShort')}
      </button>
    )
  }

  // One element in all three roles, so that it keeps the focus as the mode changes.
  function manageButton() {
    // An empty row offers to add a tag, not to edit, though the click starts editing either way.
    const opener = tags.length > 0 ? 'edit' : 'addTag'
    const role = editing ? 'done' : opener
    const { className, icon, size } = MANAGE_BUTTONS[role]
    return (
      <button
        type="button"
        className={className}
        onMouseDown={draft ? onPress() : undefined}
        onClick={editing ? editor.finishEditing : editor.startEditing}
      >
        <Icon name={icon} size={size} /> {t(role)}
      </button>
    )
  }

  return (
    <div className="tags-row">
      {tags.map(chip)}
      {editing && addControl()}
      {onChange && manageButton()}
    </div>
  )
}
