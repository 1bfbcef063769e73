/*
 * Lets the user write a question, choose what goes with it, and send it. The draft and the
 * attached meetings live in the agent's store: typing passes through edit into the store and comes
 * back as the value of the field. Enter and the button both send, and the button turns into a stop
 * button while a question is pending. On the demo the field and the attach button are disabled,
 * and the send button works just to stop a pending question.
 */
import { Icon } from '@kelo/ui'
import { AGENT_QUERY_MAX_CHARS } from '@kelo/validation'
import { type KeyboardEvent, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { ErrorLine } from '../../../components/ErrorLine.tsx'
import { tipLabel } from '../../../components/tooltip/tip.ts'
import { once } from '../../../lib/browser/doubleClick.ts'
import { useAppState } from '../../../state/useApp.ts'
import { hasPending, isOnDemo } from '../../store/agentState.ts'
import { isTooLong, MENTION } from '../../store/composer.ts'
import { type Presentation, usePopup } from '../presentation.ts'
import { useAgentActions, useAgentState, useOpenMeeting } from '../useAgent.tsx'
import { AddContextButton, ContextChips } from './ContextChips.tsx'
import { MeetingMentionPicker } from './MeetingMentionPicker.tsx'
import { ModelPicker } from './ModelPicker.tsx'
import './composer.css'

/** Names the scope that the next question will get. */
function usePlaceholder(): string {
  const { t } = useTranslation('agentPanel')
  const { contextOn } = useOpenMeeting()
  const name = useAppState((state) => state.projectFilter)
  // The open meeting wins over the project filter, in the same order in which deriveAgentScope
  // picks a scope.
  if (contextOn) return t('composerPlaceholderContext')
  return name ? t('composerPlaceholderProjectContext', { name }) : t('composerPlaceholderNoContext')
}

export function Composer({ presentation }: { presentation: Presentation }) {
  const { t } = useTranslation(['agentPanel', 'validation'])
  const { setDraft, attachMeeting, send, stop } = useAgentActions()
  const draft = useAgentState((state) => state.draft)
  const tooLong = useAgentState(isTooLong)
  const pending = useAgentState(hasPending)
  const onDemo = useAppState(isOnDemo)
  const placeholder = usePlaceholder()
  const mention = usePopup(presentation)
  const field = useRef<HTMLTextAreaElement>(null)

  function edit(text: string): void {
    if (text.length > draft.length && text.endsWith(MENTION)) mention.open()
    setDraft(text)
  }

  function sendOnEnter(event: KeyboardEvent): void {
    // While a word is being composed, Enter belongs to the input method. React's own event has no
    // isComposing, hence the native one.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    // Without this, Enter would also put a line break into the field.
    event.preventDefault()
    send()
  }

  return (
    <div className="agent-composer">
      <ContextChips />
      {onDemo && <p className="agent-note">{t('demoComposerHint')}</p>}
      <ErrorLine
        text={tooLong && t('validation:validation.tooLong', { count: AGENT_QUERY_MAX_CHARS })}
      />
      <div className="agent-box">
        <div className="agent-attach">
          <button
            type="button"
            className="icon-btn"
            disabled={onDemo}
            aria-expanded={mention.isOpen}
            {...tipLabel(t('attachFileTitle'))}
            onClick={mention.isOpen ? mention.close : mention.open}
          >
            <Icon name="clip" size={16} />
          </button>
          {mention.isOpen && (
            <MeetingMentionPicker
              onClose={mention.close}
              onSelect={(meeting) => {
                attachMeeting(meeting)
                mention.close()
                // The picker had the focus and is about to unmount. Moving focus to the field lets
                // the user go on writing at once.
                field.current?.focus()
              }}
            />
          )}
        </div>
        <textarea
          ref={field}
          rows={1}
          value={draft}
          placeholder={placeholder}
          aria-label={placeholder}
          aria-invalid={tooLong}
          disabled={onDemo}
          readOnly={onDemo}
          onChange={(event) => edit(event.target.value)}
          onKeyDown={sendOnEnter}
        />
        <button
          type="button"
          className="agent-send"
          data-action={pending ? 'stop' : 'send'}
          disabled={onDemo && !pending}
          aria-label={t(pending ? 'stopAriaLabel' : 'sendAriaLabel')}
          onClick={once(pending ? stop : send)}
        >
          <Icon name={pending ? 'stop' : 'send'} size={pending ? 11 : 15} />
        </button>
      </div>
      <div className="agent-foot">
        <AddContextButton />
        <ModelPicker disabled={pending} />
      </div>
    </div>
  )
}
