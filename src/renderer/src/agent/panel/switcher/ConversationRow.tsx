import type { AgentConversationSummary } from '@kelo/shared-types'
import { classNames, Icon } from '@kelo/ui'
import { AGENT_CONVERSATION_TITLE_MAX } from '@kelo/validation'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { isLeft, useRemoval } from '../../../components/inlineField/leaving.ts'
import { useEscape } from '../../../components/overlay/dismissal.ts'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import { formatConversationAge } from '../timeLabels.ts'
import { DeleteConfirm, RowMenu } from './RowPopups.tsx'

interface RenameFieldProps {
  title: string
  /** Called once: with what was typed, or with null when the edit is cancelled. */
  onEnd: (typed: string | null, byKey: boolean) => void
}

function RenameField({ title, onEnd }: RenameFieldProps) {
  const { t } = useTranslation('agentPanel')
  const field = useRef<HTMLInputElement>(null)
  const hasEnded = useRef(false)

  // A key that ends the edit also takes the focus away, and that must not end it again.
  function end(typed: string | null, byKey: boolean): void {
    if (hasEnded.current) return
    hasEnded.current = true
    onEnd(typed, byKey)
  }

  useEscape(() => end(null, true))
  useRemoval(() => {
    const { value, defaultValue } = field.current ?? {}
    if (value !== undefined && value !== defaultValue) end(value, false)
  })
  useEffect(() => {
    field.current?.focus()
    field.current?.select()
  }, [])

  return (
    <input
      ref={field}
      className="input"
      defaultValue={title}
      maxLength={AGENT_CONVERSATION_TITLE_MAX}
      aria-label={t('renameInputAriaLabel')}
      onBlur={(event) => isLeft(event) && end(event.target.value, false)}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
        // Left alone, the same press would go on to click the button that gets the focus.
        event.preventDefault()
        end(event.currentTarget.value, true)
      }}
    />
  )
}

interface RowProps {
  row: AgentConversationSummary
  isActive: boolean
  onLoad: () => void
  onRename: (title: string) => void
  onDelete: () => void
}

export function ConversationRow({ row, isActive, onLoad, onRename, onDelete }: RowProps) {
  const { t } = useTranslation('agentPanel')
  const [mode, setMode] = useState<'idle' | 'menu' | 'confirm' | 'rename'>('idle')
  const kebab = useRef<HTMLButtonElement>(null)
  const menuLabel = t('conversationMenuAriaLabel', { title: row.title })

  function rest(restoreFocus: boolean): void {
    setMode('idle')
    if (restoreFocus) kebab.current?.focus()
  }

  return (
    <div className={classNames('agent-chat', isActive && mode !== 'rename' && 'on')}>
      {mode === 'rename' ? (
        <RenameField
          title={row.title}
          onEnd={(typed, byKey) => {
            rest(byKey)
            if (typed !== null) onRename(typed)
          }}
        />
      ) : (
        <button
          type="button"
          className="agent-chat-open"
          aria-current={isActive || undefined}
          onClick={onLoad}
        >
          <span className="ellipsis" {...tipIfClipped(row.title)}>
            {row.title}
          </span>
          <span className="agent-chat-age">{formatConversationAge(row.updatedAt, t)}</span>
        </button>
      )}
      <button
        ref={kebab}
        type="button"
        className="icon-btn"
        aria-label={menuLabel}
        aria-haspopup="menu"
        aria-expanded={mode === 'menu' || mode === 'confirm'}
        onClick={() => setMode(mode === 'menu' ? 'idle' : 'menu')}
      >
        <Icon name="more" size={14} />
      </button>
      {mode === 'menu' && (
        <RowMenu
          anchor={kebab}
          label={menuLabel}
          onClose={rest}
          onRename={() => setMode('rename')}
          onDelete={() => setMode('confirm')}
        />
      )}
      {mode === 'confirm' && <DeleteConfirm anchor={kebab} onClose={rest} onDelete={onDelete} />}
    </div>
  )
}
