import { Icon } from '@kelo/ui'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../components/modal/Modal.tsx'

export function GuestPrompt({ onClose, onSignIn }: { onClose: () => void; onSignIn: () => void }) {
  const { t } = useTranslation('share')
  const titleId = useId()
  return (
    <Modal className="dialog-compact" labelledBy={titleId} onClose={onClose}>
      <div className="icon-tile">
        <Icon name="mail" size={24} />
      </div>
      <h2 id={titleId}>{t('guest.title')}</h2>
      <p className="sub">{t('guest.body')}</p>
      <div className="confirm-actions">
        <button type="button" className="btn" onClick={() => onClose()}>
          {t('close')}
        </button>
        <button type="button" className="btn primary" onClick={() => onSignIn()}>
          {t('guest.signIn')}
        </button>
      </div>
    </Modal>
  )
}
