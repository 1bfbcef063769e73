/*
 * Draws one saved chat with its title, its age and a button for further actions. A single `mode`
 * decides what is shown: the menu leads on to either the rename field or the delete confirmation,
 * and closing any of them returns to idle. The changes themselves are left to the callbacks of the
 * parent.
 */
import type { AgentConversationSummary } from '@kelo/shared-types'
import { classNames, Icon } from '@kelo/ui'
import { AGENT_CONVERSATION_TITLE_MAX } from '@kelo/validation'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { InlineField } from '../../../components/inlineField/InlineField.tsx'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import { passToNextRow } from '../../../lib/browser/focusKeeper.ts'
import { formatConversationAge } from '../timeLabels.ts'
import { DeleteConfirm, RowMenu } from './RowPopups.tsx'

interface RowProps {
  row: AgentConversationSummary
  isActive: boolean
  onLoad: () => void
  onRename: (title: string) => void
  /**
   * Called once the deletion is confirmed. Nothing resets `mode` afterwards: the parent takes the
   * row out of its list, and the confirmation is unmounted with it. A row put back after a failure
   * is mounted anew and starts idle.
   */
  onDelete: () => void
}

export function ConversationRow({ row, isActive, onLoad, onRename, onDelete }: RowProps) {
  const { t } = useTranslation('agentPanel')
  // One value instead of several flags, so that the menu, the confirmation and the field can never
  // be open together.
  const [mode, setMode] = useState<'idle' | 'menu' | 'confirm' | 'rename'>('idle')
  // Both pop-ups are placed by this button. It is drawn in every mode, so the ref stays filled
  // when the menu gives way to the confirmation.
  const kebab = useRef<HTMLButtonElement>(null)
  const menuLabel = t('conversationMenuAriaLabel', { title: row.title })

  const rest = () => setMode('idle')

  return (
    <div
      ref={passToNextRow}
      className={classNames('agent-chat', isActive && mode !== 'rename' && 'on')}
    >
      {mode === 'rename' ? (
        <InlineField
          label={t('renameInputAriaLabel')}
          initial={row.title}
          maxLength={AGENT_CONVERSATION_TITLE_MAX}
          onCommit={onRename}
          onClose={rest}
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
