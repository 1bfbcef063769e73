import { Icon, type IconName } from '@kelo/ui'
import { type ReactNode, useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../components/modal/Modal.tsx'
import { tipIfClipped } from '../../components/tooltip/tip.ts'
import type { Preflight } from './preflightForm.ts'
import './preflight.css'

interface PreflightFrameProps {
  file: Preflight
  icon: IconName
  heading: string
  confirmLabel: string
  onConfirm: () => void
  onCancel: () => void
  /** The rows. */
  children: ReactNode
}

/** What both import dialogs have around their rows. */
export function PreflightFrame(props: PreflightFrameProps) {
  const { file, icon, heading, confirmLabel, onConfirm, onCancel, children } = props
  const { t } = useTranslation(['importAndModels', 'common'])
  const headingId = useId()

  return (
    <Modal className="dialog-form preflight" labelledBy={headingId} onClose={onCancel}>
      <header className="preflight-head">
        <span className="ic">
          <Icon name={icon} size={18} />
        </span>
        <div>
          <h2 id={headingId} className="eyebrow">
            {heading}
          </h2>
          <p className="preflight-file ellipsis" {...tipIfClipped(file.name)}>
            {file.name}
          </p>
        </div>
      </header>
      <div>{children}</div>
      {file.retry && (
        <p className="notice danger" role="alert">
          <Icon name="alert" size={16} />
          {t(`eventLink.${file.retryReason ?? 'missing'}`)}
        </p>
      )}
      <div className="dialog-actions">
        <button type="button" className="btn" onClick={onCancel}>
          {t('common:cancel')}
        </button>
        <button type="button" className="btn primary" onClick={onConfirm}>
          {file.retry ? t('eventLink.importWithoutLink') : confirmLabel}
        </button>
      </div>
    </Modal>
  )
}
