/*
 * Offers three ways on: registering, signing in, or continuing as a guest. The first two hand the
 * caller the mode its form should start in, while the guest path goes straight to `skipAuth`. Each
 * choice is tracked before it is acted on.
 */
import { KeloLogo } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { useAppActions } from '../../state/useApp.ts'
import { GateLayout } from '../gate/GateLayout.tsx'
import { useOnShown } from '../gate/useOnShown.ts'
import type { Mode } from './formState.ts'

export function Welcome({ onOpenForm }: { onOpenForm: (mode: Mode) => void }) {
  const { t } = useTranslation(['login', 'onboarding'])
  const { skipAuth, track } = useAppActions()
  useOnShown(() => track('welcome_shown'))

  // Tracking has its own words for the modes: `login` is reported as `sign_in` and `register` as
  // `sign_up`.
  function openForm(mode: Mode) {
    track('welcome_choice', { choice: mode === 'login' ? 'sign_in' : 'sign_up' })
    onOpenForm(mode)
  }

  // A guest start sends two events, the choice made here and the start of guest mode.
  function continueAsGuest() {
    track('welcome_choice', { choice: 'guest' })
    track('guest_mode_started', { source: 'login' })
    skipAuth()
  }

  return (
    <GateLayout
      kind="centred"
      emblem={<KeloLogo size={48} />}
      title={t('onboarding:title')}
      lead={t('onboarding:lead')}
    >
      <div className="welcome-choices">
        <button type="button" className="btn primary lg" onClick={() => openForm('register')}>
          {t('welcome.primary')}
        </button>
        <button type="button" className="link-btn gate-link" onClick={() => openForm('login')}>
          {t('welcome.signIn')}
        </button>
        <button type="button" className="link-btn gate-link" onClick={continueAsGuest}>
          {t('welcome.guest')}
        </button>
      </div>
    </GateLayout>
  )
}
