/*
 * Turns a deletion question into a QuestionDialog with the danger look and an error line below its
 * text. While `busy` is set, the confirming button shows a spinner and `deletingLabel`; the props
 * not picked out here, `busy` among them, pass through unchanged.
 */
import { ErrorLine } from '../ErrorLine.tsx'
import { QuestionDialog } from './QuestionDialog.tsx'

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

export function ConfirmDeleteModal(props: ConfirmDeleteModalProps) {
  const { confirmLabel, deletingLabel, error, ...question } = props
  const deleting = (
    <>
      <span className="spinner" /> {deletingLabel}
    </>
  )

  return (
    <QuestionDialog
      {...question}
      className="confirm"
      titleId="confirm-delete-modal-title"
      icon="trash"
      danger
      confirmLabel={question.busy ? deleting : confirmLabel}
    >
      <ErrorLine text={error} />
    </QuestionDialog>
  )
}
