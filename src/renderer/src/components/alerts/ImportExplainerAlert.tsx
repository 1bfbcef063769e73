import { Button, Toggle } from '@kelo/ui'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { AlertDialog } from './AlertDialog.tsx'

/** Says what can be imported, before the file picker opens. */
export function ImportExplainerAlert() {
  return useAppState((state) => state.importExplainerOpen) && <Explainer />
}

function Explainer() {
  const { t } = useTranslation('importAndModels', { keyPrefix: 'importExplainer' })
  const { confirmImportExplainer, dismissImportExplainer } = useAppActions()
  const [dontShowAgain, setDontShowAgain] = useState(false)

  return (
    <AlertDialog
      icon="upload"
      eyebrow={t('eyebrow')}
      title={t('title')}
      sub={t('body')}
      onClose={dismissImportExplainer}
    >
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the toggle is a button, which a label can name */}
      <label>
        <Toggle on={dontShowAgain} set={() => setDontShowAgain(!dontShowAgain)} />
        {t('dontShowAgain')}
      </label>
      <Button onClick={() => confirmImportExplainer(dontShowAgain)}>{t('confirm')}</Button>
    </AlertDialog>
  )
}
