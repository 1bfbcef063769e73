import { classNames } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { useAppState } from '../../state/useApp.ts'
import './sessionChecking.css'

/** Covers a session restore that outlasts the intro. It stays mounted, so that it can fade out. */
export function SessionChecking() {
  const { t } = useTranslation('login')
  const shown = useAppState((state) => state.introDone && !state.authChecked)

  return (
    <div className={classNames('session-check', shown && 'shown')} aria-hidden={!shown}>
      <span className="spinner" />
      <p role="status">{t('checking')}</p>
    </div>
  )
}
