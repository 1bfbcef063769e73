import { useTranslation } from 'react-i18next'

interface LoadFailedProps {
  what: 'templates' | 'models'
  retry: () => void
}

/** Stands in the place of a list that the service did not send. */
export function LoadFailed({ what, retry }: LoadFailedProps) {
  const { t } = useTranslation('common', { keyPrefix: 'loadFailed' })
  return (
    <p role="alert" className="set-hint set-hint--error">
      {t(what)}{' '}
      <button type="button" className="link-btn" onClick={retry}>
        {t('retry')}
      </button>
    </p>
  )
}
