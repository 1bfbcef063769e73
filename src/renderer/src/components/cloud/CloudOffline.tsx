import { BUSY_BUTTON, classNames, Icon } from '@kelo/ui'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { atLeast } from '../../lib/busy.ts'
import { useAppActions } from '../../state/useApp.ts'
import './cloud.css'

/** Stands in for a cloud feature after a start that could not reach the service. */
export function CloudOffline({ className }: { className?: string }) {
  const { t } = useTranslation('common')
  const { retryAuthRestore } = useAppActions()
  const [check, setCheck] = useState<'none' | 'running' | 'over'>('none')
  const busy = check === 'running'

  // The checks of the launch may have ended long ago.
  useEffect(() => void retryAuthRestore(), [retryAuthRestore])

  // A check that finds the account takes this block off the screen, so one that ends here failed.
  async function checkAgain() {
    setCheck('running')
    await atLeast(retryAuthRestore())
    setCheck('over')
  }

  return (
    <div role="status" className={classNames('empty-state', className)}>
      <div className="icon-tile" aria-hidden>
        <Icon name="info" size={24} />
      </div>
      <h2>{t('cloudOffline.title')}</h2>
      <p>{t('cloudOffline.body')}</p>
      <button type="button" className="btn primary" onClick={checkAgain} {...(busy && BUSY_BUTTON)}>
        {t(busy ? 'cloudOffline.checking' : 'cloudOffline.retry')}
      </button>
      <p className="cloud-offline-status">{check === 'over' && t('cloudOffline.stillOffline')}</p>
    </div>
  )
}
