import { memo, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { ConsentDialog } from '../../components/cloud/ConsentDialog.tsx'
import { useAppState } from '../../state/useApp.ts'
import { isOnDemo } from '../store/agentState.ts'
import { AccountGate } from './AccountGate.tsx'
import { Composer } from './composer/Composer.tsx'
import type { Presentation } from './presentation.ts'
import { Rail } from './Rail.tsx'
import { Thread } from './thread/Thread.tsx'
import { AgentProvider, useAgentActions, useAgentState } from './useAgent.tsx'
import './agentPanel.css'

interface AgentPanelProps {
  /** A hidden panel keeps its thread, its draft and a question that is being answered. */
  visible: boolean
  compact: boolean
  /** The recording or playback pill, whose usual place the compact panel covers. */
  activity?: ReactNode
}

function AgentConsent() {
  const { t } = useTranslation('agentPanel')
  const { confirmConsent, cancelConsent } = useAgentActions()
  const showConsent = useAgentState((state) => state.parkedTurnId !== null)
  if (!showConsent) return null
  return (
    <ConsentDialog
      titleId="agent-consent-title"
      confirmLabel={t('consentAgree')}
      onCancel={cancelConsent}
      onConfirm={confirmConsent}
    />
  )
}

export const AgentPanel = memo(function AgentPanel(props: AgentPanelProps) {
  const { visible, compact, activity } = props
  const sessionEpoch = useAppState((state) => state.sessionEpoch)
  const composerAvailable = useAppState((state) => state.auth !== null || isOnDemo(state))
  const shown: Presentation = compact ? 'compact' : 'docked'
  const presentation = visible ? shown : 'hidden'

  // Each account gets an agent of its own. The dialog stands outside the rail, so that it also
  // shows when the rail was closed while the consent was being checked.
  return (
    <AgentProvider key={sessionEpoch}>
      <Rail presentation={presentation} activity={activity}>
        {composerAvailable ? (
          <>
            <Thread />
            <Composer presentation={presentation} />
          </>
        ) : (
          // Each time it comes into view, it looks for the service anew.
          visible && <AccountGate />
        )}
      </Rail>
      <AgentConsent />
    </AgentProvider>
  )
})
