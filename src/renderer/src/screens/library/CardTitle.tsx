/*
 * Shows a meeting's title with its rename and delete buttons, and swaps them for a text field
 * while the user renames. The field hands a new title to `renameMeeting` and closes through
 * `onClose`; the title shown is always the one in `meeting`, so it changes when the store does.
 * Deletion is left to the parent through `onDelete`.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { MEETING_TITLE_MAX } from '@kelo/validation'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { InlineField } from '../../components/inlineField/InlineField.tsx'
import { useAppActions } from '../../state/useApp.ts'

interface CardTitleProps {
  meeting: ListedMeeting
  onDelete: () => void
}

/** The title with its two buttons, or the field that stands in for all three. */
export function CardTitle({ meeting, onDelete }: CardTitleProps) {
  const { t } = useTranslation('library')
  const { renameMeeting } = useAppActions()
  // While this is true the title and buttons are hidden but stay mounted, whereas the field is
  // mounted afresh each time and so starts from the current title.
  const [renaming, setRenaming] = useState(false)

  return (
    <>
      {renaming && (
        <InlineField
          className="meeting-card-field serif"
          label={t('card.titleInputAria')}
          initial={meeting.title}
          maxLength={MEETING_TITLE_MAX}
          // A refusal is logged where it happens, and shows as the old title staying.
          onCommit={(title) => renameMeeting(meeting.id, title).catch(() => {})}
          onClose={() => setRenaming(false)}
        />
      )}
      <span className="meeting-card-title serif" hidden={renaming}>
        {meeting.title}
      </span>
      <button
        type="button"
        hidden={renaming}
        className="icon-btn"
        aria-label={t('card.renameAria')}
        aria-description={meeting.title}
        onClick={() => setRenaming(true)}
      >
        <Icon name="edit" size={15} />
      </button>
      <button
        type="button"
        hidden={renaming}
        className="icon-btn meeting-card-delete"
        aria-label={t('card.deleteAria')}
        aria-description={meeting.title}
        onClick={onDelete}
      >
        <Icon name="trash" size={15} />
      </button>
    </>
  )
}
