/*
 * Shows the conversation in a scrolling box: the history note, the placeholder or the entries, and
 * the demo questions. The entries share one `CopyMark`, so a copy in one message takes the mark
 * from another. The box itself is always drawn, which gives the scroll effect an element to hold
 * on to even when the thread is empty.
 */
import { KeloAgentMark } from '@kelo/ui'
import { useLayoutEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useAppState } from '../../../state/useApp.ts'
import { isOnDemo } from '../../store/agentState.ts'
import { formatMessageTime } from '../timeLabels.ts'
import { useAgentState, useOpenMeeting } from '../useAgent.tsx'
import { CopyMark } from './CopyBtn.tsx'
import { DemoPromptChips } from './DemoPromptChips.tsx'
import { stickToBottom } from './stickToBottom.ts'
import { ThreadEntry } from './ThreadEntry.tsx'
import './thread.css'

function EmptyThread() {
  const { t } = useTranslation('agentPanel')
  const { contextOn } = useOpenMeeting()
  return (
    <div className="agent-empty">
      <span className="agent-empty-mark">
        <KeloAgentMark size={34} />
      </span>
      <p>{t(contextOn ? 'emptyThreadWithContext' : 'emptyThreadNoContext')}</p>
    </div>
  )
}

export function Thread() {
  const { t } = useTranslation('agentPanel')
  const thread = useAgentState((state) => state.thread)
  const historyTruncated = useAgentState((state) => state.historyTruncatedHint)
  const onDemo = useAppState(isOnDemo)
  const scroller = useRef<HTMLDivElement>(null)

  // A new question, or another conversation, brings the reader back to the bottom.
  const lastTurnId = thread.at(-1)?.turnId
  useLayoutEffect(() => {
    // Returns the cleanup, so the old observers and listener are gone before the new ones start,
    // stuck to the bottom again. Deltas keep the same `turnId` and do not rerun this, so a reader
    // who has scrolled up stays there.
    if (scroller.current) return stickToBottom(scroller.current)
  }, [lastTurnId])

  return (
    <div ref={scroller} className="agent-thread">
      {historyTruncated && <p className="agent-note agent-history">{t('historyTruncatedHint')}</p>}
      {thread.length === 0 && <EmptyThread />}
      <CopyMark>
        <div className="agent-entries">
          {thread.map((entry) => (
            <ThreadEntry
              key={entry.turnId}
              entry={entry}
              time={formatMessageTime(entry.createdAt, t)}
            />
          ))}
        </div>
      </CopyMark>
      {onDemo && <DemoPromptChips />}
    </div>
  )
}
