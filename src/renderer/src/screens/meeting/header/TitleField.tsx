import type { ListedMeeting } from '@kelo/shared-types'
import { MEETING_TITLE_MAX } from '@kelo/validation'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { InlineField } from '../../../components/inlineField/InlineField.tsx'
import { useAppActions } from '../../../state/useApp.ts'

interface TitleFieldProps {
  meeting: ListedMeeting
  onClose: (reason: { restoreFocus: boolean }) => void
}

/** Stays until the rename has settled, so that the old title never shows in between. */
export function TitleField({ meeting, onClose }: TitleFieldProps) {
  const { t } = useTranslation('meetingDetail')
  const { renameMeeting } = useAppActions()
  const renaming = useRef<Promise<void>>(null)
  const [saving, setSaving] = useState(false)

  function rename(typed: string) {
    const title = typed.trim()
    if (title === '' || title === meeting.title) return
    setSaving(true)
    // A refusal is logged where it happens, and shows as the old title coming back.
    renaming.current = renameMeeting(meeting.id, title).catch(() => {})
  }

  return (
    <InlineField
      className="meeting-title-field"
      label={t('meetingTitleLabel')}
      initial={meeting.title}
      maxLength={MEETING_TITLE_MAX}
      readOnly={saving}
      onLeave="commit"
      onCommit={rename}
      onClose={async ({ byKey }) => {
        await renaming.current
        onClose({ restoreFocus: byKey })
      }}
    />
  )
}
