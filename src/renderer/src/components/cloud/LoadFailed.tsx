import { BUSY_BUTTON } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { useAppState } from '../../state/useApp.ts'

interface LoadFailedProps {
  what: 'templates' | 'models'
  retry: () => void
}

/** Stands in the place of a list that the service did not send. */
export function LoadFailed({ what, retry }: LoadFailedProps) {
  const { t } = useTranslation('common')
  const load = useAppState((state) =>
    what === 'templates' ? state.templatesLoad : state.agentModelsLoad,
  )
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
