/*
 * Tells a guest that sharing needs sign-in, by filling a question dialog with the share texts and
 * passing confirm and cancel straight to the caller.
 */
import { useTranslation } from 'react-i18next'
import { QuestionDialog } from '../../components/modal/QuestionDialog.tsx'

export function GuestPrompt({ onClose, onSignIn }: { onClose: () => void; onSignIn: () => void }) {
  const { t } = useTranslation('share')
  return (
    <QuestionDialog
      icon="mail"
      smallIcon
      title={t('guest.title')}
      sub={t('guest.body')}
      cancelLabel={t('close')}
      confirmLabel={t('guest.signIn')}
      onCancel={onClose}
      onConfirm={onSignIn}
    />
  )
}
