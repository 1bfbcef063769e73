import { Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { Modal } from '../modal/Modal.tsx'
import './cloud.css'

interface ConsentDialogProps {
  titleId: string
  /** Names the action that goes on once the user agrees. */
  confirmLabel: string
  onCancel: () => void
  onConfirm: () => void
}

/** The one consent to cloud processing, in the same words wherever it is asked for. */
export function ConsentDialog({ titleId, confirmLabel, onCancel, onConfirm }: ConsentDialogProps) {
  const { t } = useTranslation('common')
  return (
    <Modal className="dialog-compact cloud-consent" labelledBy={titleId} onClose={onCancel}>
      <div className="icon-tile">
        <Icon name="shield" size={24} />
      </div>
      <h2 id={titleId}>{t('consentTitle')}</h2>
      <div className="sub">{t('consentBody')}</div>
      <div className="confirm-actions">
        <button type="button" className="btn" onClick={() => onCancel()}>
          {t('cancel')}
        </button>
        <button type="button" className="btn primary" onClick={() => onConfirm()}>
          {confirmLabel}
        </button>
      </div>
    </Modal>
  )
}
