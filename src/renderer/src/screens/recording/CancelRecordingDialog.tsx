import { Icon } from '@kelo/ui'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../components/modal/Modal.tsx'
import { useHasRecordingNotes } from '../../lib/meetings/recordingNotes.ts'
import { useAppActions } from '../../state/useApp.ts'

/** The recording goes on behind the question. */
export function CancelRecordingDialog({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation('recording')
  const { cancelRecording } = useAppActions()
  const hasNotes = useHasRecordingNotes()
  const titleId = useId()

  function discard() {
    onClose()
    cancelRecording()
  }

  return (
    <Modal className="dialog-compact" labelledBy={titleId} onClose={onClose}>
      <div className="big-ic danger">
        <Icon name="trash" size={24} />
      </div>
      <h2 id={titleId}>{t('confirmCancelTitle')}</h2>
      <p className="sub">{t('confirmCancelSub')}</p>
      {hasNotes && <p className="sub">{t('confirmCancelNotes')}</p>}
      <div className="confirm-actions">
        <button type="button" className="btn" onClick={onClose}>
          {t('confirmCancelContinue')}
        </button>
        <button type="button" className="btn danger" onClick={discard}>
          {t('confirmCancelDelete')}
        </button>
      </div>
    </Modal>
  )
}
