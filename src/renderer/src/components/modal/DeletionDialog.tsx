import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ConfirmDeleteModal } from './ConfirmDeleteModal.tsx'

interface DeletionDialogProps {
  title: string
  sub: string
  /** Logs its own failure. */
  onDelete: () => Promise<void>
  onCancel: () => void
}

/** Asks, and then deletes. After a success its owner has to remove it; a failure unlocks it. */
export function DeletionDialog({ title, sub, onDelete, onCancel }: DeletionDialogProps) {
  const { t } = useTranslation('common')
  const [busy, setBusy] = useState(false)

  function confirm() {
    setBusy(true)
    onDelete().catch(() => setBusy(false))
  }

  return (
    <ConfirmDeleteModal
      title={title}
      sub={sub}
      cancelLabel={t('cancel')}
      confirmLabel={t('delete')}
      deletingLabel={t('deleting')}
      busy={busy}
      onCancel={onCancel}
      onConfirm={confirm}
    />
  )
}
