/*
 * Asks for confirmation before a meeting is deleted, by filling the shared deletion dialog with
 * this meeting's words and action. What `deleteMeeting` returns goes back to that dialog, while
 * `onClose` is passed on as its cancel action alone.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { useTranslation } from 'react-i18next'
import { DeletionDialog } from '../../../components/modal/DeletionDialog.tsx'
import { isDocument } from '../../../lib/meetings/meetingFacts.ts'
import { useAppActions } from '../../../state/useApp.ts'

interface DeleteMeetingDialogProps {
  meeting: ListedMeeting
  onClose: () => void
}

/** A deletion that succeeds takes the whole screen with it; one that fails can be tried again. */
export function DeleteMeetingDialog({ meeting, onClose }: DeleteMeetingDialogProps) {
  const { t } = useTranslation('meetingDetail')
  const { deleteMeeting } = useAppActions()
  // Documents have a wording of their own; both get the title to fill in.
  const body = isDocument(meeting) ? 'deleteConfirmBodyNote' : 'deleteConfirmBody'

  return (
    <DeletionDialog
      title={t('deleteConfirmTitle')}
      sub={t(body, { title: meeting.title })}
      onDelete={() => deleteMeeting(meeting.id)}
      onCancel={onClose}
    />
  )
}
