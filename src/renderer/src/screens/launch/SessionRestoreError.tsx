/*
 * Shows a gate with two ways on when the stored session could not be restored: try the restore
 * again, or go on as a guest. One `busy` flag covers the retry and governs both buttons.
 */
import { BUSY_BUTTON, KeloLogo } from '@kelo/ui'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAppActions } from '../../state/useApp.ts'
import { GateLayout } from '../gate/GateLayout.tsx'
import './sessionRestoreError.css'

/** A session is stored, but the system's secret store will not give it up. */
export function SessionRestoreError() {
  const { t } = useTranslation('login')
  const { retryAuthRestore, skipAuth, track } = useAppActions()
  const [busy, setBusy] = useState(false)

  // Sets the flag before waiting, so that the guest button is disabled for as long as the restore
  // runs and the two ways cannot cross.
  async function retry() {
    setBusy(true)
    await retryAuthRestore()
    setBusy(false)
  }

  function continueAsGuest() {
    // Names this screen as the source of the guest session, before `skipAuth` is called.
    track('guest_mode_started', { source: 'session_restore' })
    skipAuth()
  }

  return (
    <GateLayout
      kind="account"
      emblem={<KeloLogo size={56} />}
      title={t('restoreError.title')}
      lead={<span role="alert">{t('restoreError.description')}</span>}
    >
      <div className="restore-actions">
        <button type="button" className="btn primary lg" onClick={retry} {...(busy && BUSY_BUTTON)}>
          {t('restoreError.retry')}
        </button>
        <button type="button" className="btn lg" disabled={busy} onClick={continueAsGuest}>
          {t('skip')}
        </button>
      </div>
    </GateLayout>
  )
}
