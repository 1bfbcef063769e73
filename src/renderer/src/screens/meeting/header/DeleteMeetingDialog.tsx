import type { Meeting } from '@kelo/shared-types'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ConfirmDeleteModal } from '../../../components/modal/ConfirmDeleteModal.tsx'
import { useAppActions } from '../../../state/useApp.ts'
import { isDocument } from '../meetingFacts.ts'

interface DeleteMeetingDialogProps {
  meeting: Meeting
  onClose: () => void
}

/** A deletion that succeeds takes the whole screen with it; one that fails can be tried again. */
export function DeleteMeetingDialog({ meeting, onClose }: DeleteMeetingDialogProps) {
  const { t } = useTranslation(['meetingDetail', 'common'])
  const { deleteMeeting } = useAppActions()
  const [deleting, setDeleting] = useState(false)
  const body = isDocument(meeting) ? 'deleteConfirmBodyNote' : 'deleteConfirmBody'

  return (
    <ConfirmDeleteModal
      title={t('deleteConfirmTitle')}
      sub={t(body, { title: meeting.title })}
      cancelLabel={t('common:cancel')}
      confirmLabel={t('common:delete')}
      deletingLabel={t('common:deleting')}
      busy={deleting}
      onCancel={onClose}
      onConfirm={() => {
        setDeleting(true)
        deleteMeeting(meeting.id).catch(() => setDeleting(false))
      }}
    />
  )
}
