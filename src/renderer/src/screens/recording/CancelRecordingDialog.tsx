/*
 * Asks for confirmation before a recording is thrown away. Declining only closes the dialog, and
 * confirming closes it and then cancels the recording through the store's action.
 */
import { useTranslation } from 'react-i18next'
import { QuestionDialog } from '../../components/modal/QuestionDialog.tsx'
import { useHasRecordingNotes } from '../../state/recording/recordingNotes.ts'
import { useAppActions } from '../../state/useApp.ts'

/** The recording goes on behind the question. */
export function CancelRecordingDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation('recording')
  const { cancelRecording } = useAppActions()
  // Without notes, `more` gets false in place of the extra text about losing them.
  const hasNotes = useHasRecordingNotes()

  function discard() {
    onClose()
    cancelRecording()
  }

  return (
    <QuestionDialog
      icon="trash"
      danger
      title={t('confirmCancelTitle')}
      sub={t('confirmCancelSub')}
      more={hasNotes && t('confirmCancelNotes')}
      cancelLabel={t('confirmCancelContinue')}
      confirmLabel={t('confirmCancelDelete')}
      onCancel={onClose}
      onConfirm={discard}
    />
  )
}
