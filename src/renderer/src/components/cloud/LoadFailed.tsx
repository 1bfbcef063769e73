/*
 * Shows an inline error with a retry button where content failed to load, with the load state and
 * the retry both owned by the caller.
 */
import { BUSY_BUTTON } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import type { LoadState } from '../../state/loaded.ts'

interface LoadFailedProps {
  what: 'templates' | 'models' | 'transcript'
  load: LoadState
  retry: () => void
}

/** Stands in the place of what could not be loaded. */
export function LoadFailed({ what, load, retry }: LoadFailedProps) {
  const { t } = useTranslation('common')
  // The message stays up during a retry, and just the button changes its look and label.
  const busy = load === 'retrying'
  return (
    <p role="alert" className="set-hint set-hint--error">
      {t(`loadFailed.${what}`)}{' '}
      <button type="button" className="link-btn" onClick={retry} {...(busy && BUSY_BUTTON)}>
        {t(busy ? 'cloudOffline.checking' : 'loadFailed.retry')}
      </button>
    </p>
  )
}
