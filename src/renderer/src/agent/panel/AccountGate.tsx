/*
 * Chooses between the offline notice and a sign-in prompt by one flag of the app state.
 */
import { KeloAgentMark } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { CloudOffline } from '../../components/cloud/CloudOffline.tsx'
import { useAppActions, useAppState } from '../../state/useApp.ts'

/** Stands in for the conversation until there is an account to ask with. */
export function AccountGate() {
  const { t } = useTranslation('agentPanel')
  const { requestSignIn } = useAppActions()
  // The panel mounts this gate only while it is visible, so each opening mounts the offline notice
  // anew, and with it the look for the account that the panel's test counts.
  const isOffline = useAppState((state) => state.offlineSignedIn)

  return (
    <div className="agent-gate">
      {isOffline ? (
        <CloudOffline />
      ) : (
        <div className="empty-state">
          <div className="icon-tile">
            <KeloAgentMark size={26} />
          </div>
          <p>{t('signInPrompt')}</p>
          <button type="button" className="btn primary" onClick={() => requestSignIn()}>
            {t('signInButton')}
          </button>
        </div>
      )}
    </div>
  )
}
