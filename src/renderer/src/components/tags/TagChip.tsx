/*
 * Draws a tag as a chip, either with a label that may act on a click or with two buttons that
 * rename and remove it. The chips keep no state and hand the tag itself back to the owner.
 */
import { classNames, Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { tip, tipIfClipped } from '../tooltip/tip.ts'
import { onPress } from './TagInput.tsx'

/**
 * Without `onClick` the label is still a button, but it leaves the tab order and a click does
 * nothing.
 */
export function TagChip({ tag, onClick }: { tag: string; onClick?: (tag: string) => void }) {
  const { t } = useTranslation('tagEditor')
  return (
    <span className={classNames('tag', onClick && 'tag-interactive')}>
      <button
        type="button"
        className="tag-label ellipsis"
        tabIndex={onClick ? undefined : -1}
        {...(onClick ? tip(t('filterByTag', { tag })) : tipIfClipped(tag))}
        onClick={() => onClick?.(tag)}
      >
        {tag}
      </button>
    </span>
  )
}

interface EditableTagChipProps {
  tag: string
  onRename: (tag: string) => void
  onRemove: (tag: string) => void
}

/**
 * Renaming starts on the mouse press; the click handler serves the keyboard, which sends no press.
 * Removing waits for the click, and its press handler only keeps the focus where it is.
 */
export function EditableTagChip({ tag, onRename, onRemove }: EditableTagChipProps) {
  const { t } = useTranslation('tagEditor')
  return (
    <span className="tag tag-interactive">
      <button
        type="button"
        className="tag-label ellipsis"
        {...tip(t('renameTitle'))}
        onMouseDown={onPress(() => onRename(tag))}
        onClick={() => onRename(tag)}
      >
        {tag}
      </button>
      <button
        type="button"
        className="tag-icon"
        aria-label={t('removeAria')}
        aria-description={tag}
        {...tip(t('removeTitle'))}
        onMouseDown={onPress()}
        onClick={() => onRemove(tag)}
      >
        <Icon name="x" size={11} stroke={2.25} />
      </button>
    </span>
  )
}
