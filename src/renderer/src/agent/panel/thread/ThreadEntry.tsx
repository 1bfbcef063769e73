/*
 * Draws one turn of the conversation: the question, then either its answer or the error. An answer
 * passes through three stages, a waiting line, a text that grows at the pace of `useEvenReveal`,
 * and the complete text. The end of the stream and the end of the reveal are separate moments, and
 * different parts of the answer wait for each.
 */
import { Icon, SummaryEditor } from '@kelo/ui'
import type { AgentBudgetNote } from '@kelo/validation'
import { memo, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { TextKeyOf } from '../../../i18n/i18n.ts'
import type { AgentErrorInfo } from '../../../lib/errors/agentErrorMessage.ts'
import { say, useSaid } from '../../../lib/speech.ts'
import type { ChatMessage } from '../../store/agentState.ts'
import { MeetingChip } from '../MeetingChip.tsx'
import { CopyBtn } from './CopyBtn.tsx'
import { Sources } from './Sources.tsx'
import { useEvenReveal } from './useEvenReveal.ts'

/**
 * `satisfies` turns a budget note without a hint, or a hint without a text, into a type error,
 * while `as const` keeps the exact keys for `t`.
 */
const budgetNoteHints = {
  shortened: 'budgetShortenedHint',
  cutoff: 'budgetCutoffHint',
  context_trimmed: 'budgetContextTrimmedHint',
  context_trimmed_shortened: 'budgetContextTrimmedShortenedHint',
  context_trimmed_cutoff: 'budgetContextTrimmedCutoffHint',
} as const satisfies Record<AgentBudgetNote, TextKeyOf<'agentPanel'>>

interface EntryProps {
  /**
   * Has to be replaced and not changed in place, since `memo` compares it by identity.
   */
  entry: ChatMessage
  /**
   * Passed as a ready string, which `memo` compares by value: an entry is drawn again only if the
   * wording differs.
   */
  time: string
}

function Question({ entry: { q, attachedMeetings }, time }: EntryProps) {
  return (
    <div className="agent-message agent-question">
      <p className="agent-bubble">{q}</p>
      {attachedMeetings.length > 0 && (
        <div className="agent-chips">
          {attachedMeetings.map(({ id, name }) => (
            <MeetingChip key={id} name={name} />
          ))}
        </div>
      )}
      <div className="agent-actions">
        <span>{time}</span>
        <CopyBtn text={q} />
      </div>
    </div>
  )
}

function Answer({ entry, time }: EntryProps) {
  const { t } = useTranslation('agentPanel')
  const { a, pending, searching, budgetNote } = entry
  const shownAnswer = useEvenReveal(a, pending)
  // Empty during the waiting line. The effect below reads it only once the answer is complete,
  // when the element is drawn.
  const answer = useRef<HTMLDivElement>(null)

  // One that was complete from the start belongs to an old conversation.
  const [isNew] = useState(pending)
  // Both conditions count: with the stream over and 260 of 300 characters shown, the answer is
  // still busy and is not spoken, though its sources and copy button are already there.
  const isComplete = !pending && shownAnswer === a
  useEffect(() => {
    if (!isNew || !isComplete) return
    // biome-ignore lint/performance/useDomNodeTextContent: it would run the paragraphs together.
    say(answer.current?.querySelector<HTMLElement>('.md')?.innerText)
  }, [isNew, isComplete])

  // Ends with the first character shown. An answer that finishes empty also passes on, and gets
  // its sources without a text.
  if (pending && shownAnswer === '') {
    return (
      <p className="agent-waiting">
        <span className="spinner" aria-hidden />
        {t(searching ? 'searchingAgain' : 'thinking')}
      </p>
    )
  }

  return (
    <div ref={answer} className="agent-message agent-answer" aria-busy={!isComplete}>
      {shownAnswer !== '' && <SummaryEditor value={shownAnswer} editable={false} />}
      {!pending && (
        <>
          {budgetNote && <p className="agent-note">{t(budgetNoteHints[budgetNote])}</p>}
          <Sources entry={entry} />
          <div className="agent-actions">
            <CopyBtn text={a} />
            <span>{time}</span>
          </div>
        </>
      )}
    </div>
  )
}

/**
 * Stands in for the whole answer, so text that had arrived before the error is no longer shown.
 */
function Failure({ error }: { error: AgentErrorInfo }) {
  // Has the text follow the language.
  useTranslation()
  const text = error.text()
  useSaid(text)
  return (
    <p className="notice danger agent-error">
      <Icon name="alert" size={15} />
      {text}
    </p>
  )
}

/** An entry is drawn again only when it changes, so a delta costs the finished ones nothing. */
export const ThreadEntry = memo(function ThreadEntry(props: EntryProps) {
  const { error } = props.entry
  return (
    <article>
      <Question {...props} />
      {error ? <Failure error={error} /> : <Answer {...props} />}
    </article>
  )
})
