/*
 * Shows the code step as a full screen, with a "later" link instead of a close button. It shares
 * the body and the closing action with the dialog, and its events carry the surface `screen` to
 * tell the two apart.
 */
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { GateLayout } from '../gate/GateLayout.tsx'
import { useOnShown } from '../gate/useOnShown.ts'
import { MailTile, VerifyCodeBody } from './VerifyCodeBody.tsx'

/** The code step right after a registration. */
export function VerifyEmailScreen() {
  const { t } = useTranslation('login')
  const { closeVerifyEmail, track } = useAppActions()
  const email = useAppState((state) => state.auth?.email)
  const firstBox = useRef<HTMLInputElement>(null)
  useOnShown(() => track('email_code_shown', { surface: 'screen' }))
  // No modal places the focus here, so this does it once after mounting.
  useEffect(() => firstBox.current?.focus(), [])

  function confirmLater() {
    track('email_code_closed', { surface: 'screen', action: 'later' })
    closeVerifyEmail()
  }

  // Stands below the hooks, which must run in the same order at every render.
  if (!email) return null
  return (
    <GateLayout
      kind="centred"
      emblem={<MailTile />}
      title={t('verify.title')}
      foot={
        <button type="button" className="link-btn gate-link" onClick={confirmLater}>
          {t('verify.later')}
        </button>
      }
    >
      <VerifyCodeBody email={email} firstBoxRef={firstBox} />
    </GateLayout>
  )
}
