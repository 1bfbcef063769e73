import { classNames, Icon, type IconName } from '@kelo/ui'
import { type ReactNode, useId } from 'react'
import { Modal } from '../modal/Modal.tsx'
import './alertDialog.css'

interface AlertDialogProps {
  icon: IconName
  danger?: boolean
  eyebrow: string
  title: string
  sub: string
  onClose: () => void
  /** The answers, one under another. */
  children: ReactNode
}

/** The form of the small alerts that stand on the way into an import or a recording. */
export function AlertDialog(props: AlertDialogProps) {
  const { icon, danger, eyebrow, title, sub, onClose, children } = props
  const titleId = useId()
  const subId = useId()

  return (
    <Modal
      className="dialog-compact alert-dialog"
      labelledBy={titleId}
      describedBy={subId}
      onClose={onClose}
    >
      <div className={classNames('icon-tile', danger && 'danger')}>
        <Icon name={icon} size={24} />
      </div>
      <div className="eyebrow">{eyebrow}</div>
      <h2 id={titleId}>{title}</h2>
      <p id={subId} className="sub">
        {sub}
      </p>
      <div className="alert-answers">{children}</div>
    </Modal>
  )
}
