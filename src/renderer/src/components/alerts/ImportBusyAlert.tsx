import { Button } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { AlertDialog } from './AlertDialog.tsx'

/** Says that the queue of background work has no room for what the user asked. */
export function ImportBusyAlert() {
  const { t } = useTranslation('importAndModels', { keyPrefix: 'importBusyAlert' })
  const { closeImportBusyAlert } = useAppActions()
  const open = useAppState((state) => state.importBusyAlert)
  if (!open) return null

  return (
    <AlertDialog
      icon="clock"
      eyebrow={t('eyebrow')}
      title={t('title')}
      sub={t('sub')}
      onClose={closeImportBusyAlert}
    >
      <Button onClick={closeImportBusyAlert}>{t('dismiss')}</Button>
    </AlertDialog>
  )
}
