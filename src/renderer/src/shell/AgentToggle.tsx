/*
 * Draws the button that calls `toggleAgent`. `MainLayout` renders it only while the agent is
 * closed, so pressing it opens the agent and takes the button away.
 */
import { KeloAgentMark } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { tipLabel } from '../components/tooltip/tip.ts'
import { useAppActions } from '../state/useApp.ts'

export function AgentToggle() {
  const { t } = useTranslation('agentPanel')
  const { toggleAgent } = useAppActions()

  return (
    <button
      type="button"
      className="agent-toggle"
      data-coach="agent"
      data-focus-heir=".agent-box textarea, .agent-gate button, .agent-prompts button"
      {...tipLabel(t('openAgentAria'))}
      onClick={toggleAgent}
    >
      <KeloAgentMark size={19} />
    </button>
  )
}
