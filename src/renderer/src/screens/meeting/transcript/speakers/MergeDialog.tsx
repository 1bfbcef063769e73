/*
 * Asks before two speakers are merged, and stays busy until the merge has settled. A merge that
 * fails in speakerOperations still resolves, so the dialog closes then too and the failure is
 * reported elsewhere.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { QuestionDialog } from '../../../../components/modal/QuestionDialog.tsx'

interface MergeDialogProps {
  from: string
  to: string
  /** The dialog stays, and cannot be dismissed, until this has settled. */
  onConfirm: () => Promise<void>
  onClose: () => void
}

export function MergeDialog({ from, to, onConfirm, onClose }: MergeDialogProps) {
  const { t } = useTranslation(['meetingDetail', 'common'])
  const [merging, setMerging] = useState(false)

  async function confirm() {
    // Set before the wait, so the dialog is busy for the whole merge.
    setMerging(true)
    await onConfirm()
    onClose()
  }

  return (
    <QuestionDialog
      icon="users"
      title={t('speakerMenu.mergeConfirmTitle')}
      sub={t('speakerMenu.mergeConfirmBody', { from, to })}
      cancelLabel={t('common:cancel')}
      confirmLabel={t('speakerMenu.mergeConfirm')}
      busy={merging}
      onCancel={onClose}
      onConfirm={confirm}
    />
  )
}
