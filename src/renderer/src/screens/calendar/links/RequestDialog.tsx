import { BUSY_BUTTON, classNames, Icon } from '@kelo/ui'
import { type ReactNode, useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../../components/modal/Modal.tsx'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import './links.css'

interface RequestDialogProps {
  title: string
  /** The dialog's message, among its children. */
  describedBy?: string
  confirmLabel: string
  canConfirm: boolean
  /** The request is under way: the dialog cannot be dismissed. */
  busy: boolean
  error: string | null
  onConfirm: () => void
  onClose: () => void
  className?: string
  /** Stands under the buttons. */
  footer?: ReactNode
  children: ReactNode
}

/** A dialog that sends one request, and stays open with the reason when that is refused. */
export function RequestDialog(props: RequestDialogProps) {
  const { title, confirmLabel, canConfirm, busy, error, onConfirm, onClose } = props
  const { t } = useTranslation('common')
  const titleId = useId()
  const close = () => busy || onClose()

  return (
    <Modal
      className={classNames('dialog-form cal-dialog', props.className)}
      labelledBy={titleId}
      describedBy={props.describedBy}
      onClose={close}
    >
      <h2 id={titleId} {...tipIfClipped(title)}>
        {title}
      </h2>
      {props.children}
      {error && (
        <p className="notice danger" role="alert">
          <Icon name="alert" size={16} />
          {error}
        </p>
      )}
      <div className="dialog-actions">
        <button type="button" className="btn" disabled={busy} onClick={onClose}>
          {t('cancel')}
        </button>
        <button
          type="button"
          className="btn primary"
          disabled={!canConfirm}
          onClick={onConfirm}
          {...(busy && BUSY_BUTTON)}
        >
          {busy && <span className="spinner" />}
          {confirmLabel}
        </button>
      </div>
      {props.footer}
    </Modal>
  )
}
