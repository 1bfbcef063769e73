import { Icon } from '@kelo/ui'
import { Modal } from './Modal.tsx'

interface ConfirmDeleteModalProps {
  title: string
  sub: string
  cancelLabel: string
  confirmLabel: string
  deletingLabel: string
  /** The deletion is running: the dialog cannot be dismissed. */
  busy: boolean
  /** Why the last attempt failed. */
  error?: string
  onCancel: () => void
  onConfirm: () => void
}

const TITLE_ID = 'confirm-delete-modal-title'

export function ConfirmDeleteModal(props: ConfirmDeleteModalProps) {
  const { title, sub, cancelLabel, confirmLabel, deletingLabel, busy, onCancel, onConfirm } = props
  function cancel() {
    if (!busy) onCancel()
  }

  return (
    <Modal className="dialog-compact confirm" labelledBy={TITLE_ID} onClose={cancel}>
      <div className="big-ic danger">
        <Icon name="trash" size={24} />
      </div>
      <h2 id={TITLE_ID}>{title}</h2>
      <div className="sub">{sub}</div>
      {props.error && (
        <p className="set-hint set-hint--error" role="alert">
          {props.error}
        </p>
      )}
      <div className="confirm-actions">
        <button type="button" className="btn" disabled={busy} onClick={cancel}>
          {cancelLabel}
        </button>
        <button type="button" className="btn danger" disabled={busy} onClick={() => onConfirm()}>
          {busy ? (
            <>
              <span className="spinner" /> {deletingLabel}
            </>
          ) : (
            confirmLabel
          )}
        </button>
      </div>
    </Modal>
  )
}
