import { BUSY_BUTTON, classNames, Icon, type IconName } from '@kelo/ui'
import { type ReactNode, useId } from 'react'
import { createPortal } from 'react-dom'
import { Modal } from './Modal.tsx'

interface QuestionDialogProps {
  className?: string
  icon: IconName
  smallIcon?: boolean
  /** Confirming destroys something. */
  danger?: boolean
  title: string
  titleId?: string
  sub: string
  /** The message's second paragraph. */
  more?: string | false
  /** Stands between the words and the answers. */
  children?: ReactNode
  cancelLabel: string
  confirmLabel: ReactNode
  /** The confirming label is too long for half of the row. */
  uneven?: boolean
  canConfirm?: boolean
  /** The confirmed work is running: the dialog can be neither answered nor dismissed. */
  busy?: boolean
  onCancel: () => void
  onConfirm: () => void
}

/** A question with two answers, side by side. */
export function QuestionDialog(props: QuestionDialogProps) {
  const generatedId = useId()
  const subId = useId()
  const { danger, busy, canConfirm = true, titleId = generatedId } = props

  function cancel() {
    if (!busy) props.onCancel()
  }

  // Not among the rows of the list that it may be about.
  return createPortal(
    <Modal
      className={classNames('dialog-compact', props.className)}
      labelledBy={titleId}
      describedBy={`${subId} ${subId}-more`}
      onClose={cancel}
    >
      <div className={classNames(props.smallIcon ? 'icon-tile' : 'big-ic', danger && 'danger')}>
        <Icon name={props.icon} size={24} />
      </div>
      <h2 id={titleId}>{props.title}</h2>
      <p id={subId} className="sub">
        {props.sub}
      </p>
      {props.more && (
        <p id={`${subId}-more`} className="sub">
          {props.more}
        </p>
      )}
      {props.children}
      <div className={classNames('confirm-actions', props.uneven && 'uneven')}>
        <button type="button" className="btn" disabled={busy} onClick={cancel}>
          {props.cancelLabel}
        </button>
        <button
          type="button"
          className={classNames('btn', danger ? 'danger' : 'primary')}
          disabled={!canConfirm}
          onClick={() => props.onConfirm()}
          {...(busy && BUSY_BUTTON)}
        >
          {props.confirmLabel}
        </button>
      </div>
    </Modal>,
    document.body,
  )
}
