/*
 * Lists the sources under an answer. `Sources` chooses between citations, a hint and the demo
 * caption; `Citation` looks up whether the meeting still exists, and `SourceLine` draws the result
 * as a button or as plain text.
 */
import type { StoredAgentCitation } from '@kelo/shared-types'
import { parseTc } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import { findMeeting } from '../../../state/meetings/meetingList.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import type { ChatMessage } from '../../store/agentState.ts'

interface SourceLineProps {
  label: string
  /** Stays in sight however long the label is. */
  tc?: string
  /**
   * Left out when there is nothing to open; the line is then a paragraph, which takes no focus.
   */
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

function Citation({ citation }: { citation: StoredAgentCitation }) {
  const { t } = useTranslation('agentPanel')
  const { openMeeting } = useAppActions()
  const { title, tc, kind } = citation
  // What has been deleted since is still named, but leads nowhere.
  const id = useAppState((state) => findMeeting(state, citation.meetingId)?.id)
  // A note opens its meeting with null in place of a time, and other kinds pass the time parsed
  // from `tc`. The id comes from the meeting found in the state, so a missing one yields no
  // handler.
  const onOpen = id ? () => openMeeting(id, kind === 'note' ? null : parseTc(tc)) : undefined

  return kind === 'note' ? (
    <SourceLine label={t('noteCitationLabel', { title })} onOpen={onOpen} />
  ) : (
    <SourceLine label={title} tc={tc} onOpen={onOpen} />
  )
}

/** Where a finished answer comes from, or why that cannot be said. */
export function Sources({ entry }: { entry: ChatMessage }) {
  const { t } = useTranslation('agentPanel')
  // The hint needs an empty list and no demo: a stopped answer that does have citations shows just
  // those, and a demo answer without any shows just its caption.
  const { citations, stopped, demo } = entry

  return (
    <>
      <div className="agent-sources">
        {citations.length === 0 && !demo && (
          <SourceLine label={t(stopped ? 'stoppedHint' : 'noConfidentCitation')} />
        )}
        {citations.map((citation, position) => (
          <Citation key={position} citation={citation} />
        ))}
      </div>
      {demo && <p className="agent-note">{t('demoAnswerCaption')}</p>}
    </>
  )
}
