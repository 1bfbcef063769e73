/*
 * Tells the user in a dialog what state the speech models are in. The app state supplies an open
 * flag and the model status; the status picks the wording, the icon and whether a download is
 * offered. The buttons change nothing locally: they call app actions, and the dialog goes away
 * once the flag is cleared.
 */
import { Button } from '@kelo/ui'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { fixedFailureText } from '../../lib/errors/fixedFailure.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { AlertDialog } from './AlertDialog.tsx'

const WORDING = {
  error: { title: 'titleError', sub: 'subErrorSuffix', primary: 'retry' },
  absent: { title: 'titleAbsent', sub: 'subAbsent', primary: 'download' },
  downloading: { title: 'titleDownloading', sub: 'subDownloading', primary: 'gotIt' },
} as const

/** Says that the speech models are missing, for as long as they are. */
export function ModelBusyAlert() {
  const { t } = useTranslation('importAndModels', { keyPrefix: 'modelBusyAlert' })
  const { startModelDownload, closeModelAlert } = useAppActions()
  const { open, state, message } = useAppState(({ modelAlertOpen, modelStatus }) => ({
    open: modelAlertOpen,
    state: modelStatus.state,
    message: modelStatus.message,
  }))

  // Rendering nothing when ready leaves the flag set, so without this the dialog would reappear at
  // the next state other than ready.
  useEffect(() => {
    if (open && state === 'ready') closeModelAlert()
  }, [open, state, closeModelAlert])

  if (!open || state === 'ready') return null
  // The return above rules out 'ready', which has no entry in WORDING. Any further state needs an
  // entry there.
  const { title, sub, primary } = WORDING[state]
  const offersDownload = state !== 'downloading'

  // During a download the button just dismisses the dialog; for 'error' and 'absent' it starts the
  // download first.
  function accept() {
    if (offersDownload) startModelDownload()
    closeModelAlert()
  }

  return (
    <AlertDialog
      icon={state === 'error' ? 'alert' : 'download'}
      danger={state === 'error'}
      eyebrow={t('eyebrow')}
      title={t(title)}
      sub={t(sub, { message: message ? fixedFailureText(message) : t('defaultErrorMessage') })}
      onClose={closeModelAlert}
    >
      <Button onClick={accept}>{t(primary)}</Button>
      {offersDownload && (
        <button type="button" className="btn ghost" onClick={closeModelAlert}>
          {t('later')}
        </button>
      )}
    </AlertDialog>
  )
}
