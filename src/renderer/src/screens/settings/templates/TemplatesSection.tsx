/*
 * Decides what the templates settings show, from the auth and offline flags in the app state. A
 * loaded account gets the template manager; without one, the same frame holds either the offline
 * notice or an empty state whose button asks the app to start sign-in.
 */
import { Button, Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { CloudOffline } from '../../../components/cloud/CloudOffline.tsx'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { TemplateManager } from './TemplateManager.tsx'
import './templates.css'

/** Templates live in the service, so only a loaded account can manage them. */
export function TemplatesSection() {
  const { t } = useTranslation('settings', { keyPrefix: 'templates.guest' })
  const { requestSignIn } = useAppActions()
  const hasAccount = useAppState((state) => state.auth !== null)
  const offline = useAppState((state) => state.offlineSignedIn)
  // Checked before `offline`, so a loaded account keeps the manager even when `offlineSignedIn` is
  // true.
  if (hasAccount) return <TemplateManager />

  return (
    <div className="set-rows templates-unavailable">
      {offline ? (
        <CloudOffline />
      ) : (
        <div className="empty-state">
          <div className="icon-tile">
            <Icon name="layout" size={24} />
          </div>
          <h4 className="serif">{t('title')}</h4>
          <Button fullWidth={false} onClick={() => requestSignIn()}>
            {t('signIn')}
          </Button>
        </div>
      )}
    </div>
  )
}
