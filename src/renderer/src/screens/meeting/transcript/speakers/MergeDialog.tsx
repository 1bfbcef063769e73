import { Icon } from '@kelo/ui'
import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../../../components/modal/Modal.tsx'

interface MergeDialogProps {
  from: string
  to: string
  /** The dialog stays, and cannot be dismissed, until this has settled. */
  onConfirm: () => Promise<void>
  onClose: () => void
}

export function MergeDialog({ from, to, onConfirm, onClose }: MergeDialogProps) {
  const { t } = useTranslation(['meetingDetail', 'common'])
  const titleId = useId()
  const [merging, setMerging] = useState(false)

  async function confirm() {
    setMerging(true)
    await onConfirm()
    onClose()
  }

  return (
    <Modal className="dialog-compact" labelledBy={titleId} onClose={() => merging || onClose()}>
      <div className="big-ic">
        <Icon name="users" size={24} />
      </div>
      <h2 id={titleId}>{t('speakerMenu.mergeConfirmTitle')}</h2>
      <div className="sub">{t('speakerMenu.mergeConfirmBody', { from, to })}</div>
      <div className="confirm-actions">
        <button type="button" className="btn" disabled={merging} onClick={onClose}>
          {t('common:cancel')}
        </button>
        <button type="button" className="btn primary" disabled={merging} onClick={confirm}>
          {t('speakerMenu.mergeConfirm')}
        </button>
      </div>
    </Modal>
  )
}
