import type { ListedMeeting } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { MEETING_TITLE_MAX } from '@kelo/validation'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { InlineField, useFocusReturn } from '../../components/inlineField/InlineField.tsx'
import { useAppActions } from '../../state/useApp.ts'

interface CardTitleProps {
  meeting: ListedMeeting
  onDelete: () => void
}

/** The title with its two buttons, or the field that stands in for all three. */
export function CardTitle({ meeting, onDelete }: CardTitleProps) {
  const { t } = useTranslation('library')
  const { renameMeeting } = useAppActions()
  const [renaming, setRenaming] = useState(false)
  const focusReturn = useFocusReturn()

  function rename(typed: string) {
    const title = typed.trim()
    // A refusal is logged where it happens, and shows as the old title staying.
    if (title && title !== meeting.title) renameMeeting(meeting.id, title).catch(() => {})
  }

  if (renaming) {
    return (
      <InlineField
        className="meeting-card-field serif"
        label={t('card.titleInputAria')}
        initial={meeting.title}
        maxLength={MEETING_TITLE_MAX}
        onLeave="commit"
        onCommit={rename}
        onClose={(how) => {
          focusReturn.after(how)
          setRenaming(false)
        }}
      />
    )
  }

  return (
    <>
      <span className="meeting-card-title serif">{meeting.title}</span>
      <button
        ref={focusReturn.ref}
        type="button"
        className="icon-btn"
        aria-label={t('card.renameAria')}
        aria-description={meeting.title}
        onClick={() => setRenaming(true)}
      >
        <Icon name="edit" size={15} />
      </button>
      <button
        type="button"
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
