import type { StoredAgentCitation } from '@kelo/shared-types'
import { parseTc } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import { useAppActions } from '../../../state/useApp.ts'
import type { ChatMessage } from '../../store/agentState.ts'

interface SourceLineProps {
  label: string
  /** Stays in sight however long the label is. */
  tc?: string
  onOpen?: () => void
}

function SourceLine({ label, tc, onOpen }: SourceLineProps) {
  const content = (
    <>
      <span className="agent-source-arrow" aria-hidden>
        {'↳ '}
      </span>
      <span className="ellipsis" {...tipIfClipped(label)}>
        {label}
      </span>
      {tc !== undefined && <span className="agent-source-tc">{` · ${tc}`}</span>}
    </>
  )
  return onOpen ? (
    <button type="button" className="agent-source" onClick={onOpen}>
      {content}
    </button>
  ) : (
    <p className="agent-source">{content}</p>
  )
}

function Citation({ citation, compact }: { citation: StoredAgentCitation; compact: boolean }) {
  const { t } = useTranslation('agentPanel')
  const { openMeeting, toggleAgent } = useAppActions()
  const { meetingId, title, tc, kind } = citation

  function open(id: string): void {
    if (compact) toggleAgent()
    openMeeting(id, kind === 'note' ? null : parseTc(tc))
  }

  const onOpen = meetingId ? () => open(meetingId) : undefined
  return kind === 'note' ? (
    <SourceLine label={t('noteCitationLabel', { title })} onOpen={onOpen} />
  ) : (
    <SourceLine label={title} tc={tc} onOpen={onOpen} />
  )
}

/** Where a finished answer comes from, or why that cannot be said. */
export function Sources({ entry, compact }: { entry: ChatMessage; compact: boolean }) {
  const { t } = useTranslation('agentPanel')
  const { citations, stopped, demo } = entry

  return (
    <>
      <div className="agent-sources">
        {citations.length === 0 && !demo && (
          <SourceLine label={t(stopped ? 'stoppedHint' : 'noConfidentCitation')} />
        )}
        {citations.map((citation, position) => (
          <Citation key={position} citation={citation} compact={compact} />
        ))}
      </div>
      {demo && <p className="agent-note">{t('demoAnswerCaption')}</p>}
    </>
  )
}
