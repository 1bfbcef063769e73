/*
 * Shows the code step as a dialog while the app state asks for one and an account is present. The
 * outer component only watches the state; the inner one is mounted for each opening, so its error,
 * boxes and shown event start afresh.
 */
import { CloseButton } from '@kelo/ui'
import { useId, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../components/modal/Modal.tsx'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { useOnShown } from '../gate/useOnShown.ts'
import { MailTile, VerifyCodeBody } from './VerifyCodeBody.tsx'

function VerifyEmailDialog({ email }: { email: string }) {
  const { t } = useTranslation('login')
  const { closeVerifyEmail, track } = useAppActions()
  const firstBox = useRef<HTMLInputElement>(null)
  // The suffixed id must be the same in `describedBy` and `addressId`, or the dialog loses its
  // description.
  const titleId = useId()
  useOnShown(() => track('email_code_shown', { surface: 'modal' }))

  // Escape and the close button both come through here, so either way the closing is tracked.
  function close() {
    track('email_code_closed', { surface: 'modal', action: 'close' })
    closeVerifyEmail()
  }

  return (
    <Modal
      className="dialog-compact"
      labelledBy={titleId}
      describedBy={`${titleId}-address`}
      initialFocusRef={firstBox}
      onClose={close}
    >
      <CloseButton className="set-close" aria-label={t('verify.closeAria')} onClick={close} />
      <MailTile />
      <h2 id={titleId}>{t('verify.title')}</h2>
      <VerifyCodeBody email={email} addressId={`${titleId}-address`} firstBoxRef={firstBox} />
    </Modal>
  )
}

/** The code step as a dialog, for an address that is confirmed later. */
export function VerifyEmail() {
  const email = useAppState((state) => state.verifyEmailOpen === 'modal' && state.auth?.email)
  return email ? <VerifyEmailDialog email={email} /> : null
}
