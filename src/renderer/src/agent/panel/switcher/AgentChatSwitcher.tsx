/*
 * Draws the clock button and, while it is open, the popover of saved chats. `AgentChatSwitcher`
 * owns the open state and the list and hands both down; `Popover` is mounted only while open, so
 * its focus and dismissal hooks last just as long. Starting or loading a chat closes the popover,
 * while renaming and deleting do not.
 */
import { Icon } from '@kelo/ui'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { useEscape, useOutsidePress } from '../../../components/overlay/dismissal.ts'
import { useFocusScope } from '../../../components/overlay/focus.ts'
import { tipLabel } from '../../../components/tooltip/tip.ts'
import { hasPending } from '../../store/agentState.ts'
import { type Presentation, usePopup } from '../presentation.ts'
import { useAgentActions, useAgentState } from '../useAgent.tsx'
import { ConversationRow } from './ConversationRow.tsx'
import { type ConversationList, useConversationList } from './useConversationList.ts'
import './switcher.css'

interface PopoverProps {
  list: ConversationList
  onClose: () => void
}

function Popover({ list, onClose }: PopoverProps) {
  const { t } = useTranslation('agentPanel')
  const { startNewConversation } = useAgentActions()
  const activeId = useAgentState((state) => state.activeConversationId)
  const popover = useRef<HTMLDivElement>(null)

  useFocusScope(popover)
  useEscape(onClose)
  // The parent also holds the clock button, so a press on that button does not count as outside.
  // Otherwise the press would close the popover and the click that follows would open it again.
  useOutsidePress(() => [popover.current?.parentElement], onClose)

  return (
    <div ref={popover} className="popup agent-chats" tabIndex={-1}>
      <button
        type="button"
        className="menu-item agent-new-chat"
        onClick={() => {
          startNewConversation()
          onClose()
        }}
      >
        {t('newChatButton')}
      </button>
      <hr className="menu-sep" />
      {list.rows.length === 0 && <p className="muted">{t('noSavedChats')}</p>}
      {list.rows.map((row) => (
        <ConversationRow
          key={row.id}
          row={row}
          isActive={row.id === activeId}
          onLoad={() => {
            // Nothing waits for the load: the popover closes at once, and a failure only reaches
            // the console.
            list.load(row.id)
            onClose()
          }}
          onRename={(title) => list.rename(row, title)}
          onDelete={() => list.remove(row.id)}
        />
      ))}
    </div>
  )
}

export function AgentChatSwitcher({ presentation }: { presentation: Presentation }) {
  const { t } = useTranslation('agentPanel')
  const disabled = useAgentState(hasPending)
  // Kept here and not in `Popover`, so the rows outlive a closing and can be shown at the next
  // opening while the fetch still runs.
  const list = useConversationList()
  // An opening belongs to the presentation it was made in: a popover opened while docked closes
  // once the panel turns compact or hidden.
  const { isOpen, open, close } = usePopup(presentation)
  // The keyboard can leave the popover open and send a question.
  if (disabled && isOpen) close()

  function toggle(): void {
    if (isOpen) {
      close()
    } else {
      open()
      // Fetched at each opening, since the list is not loaded on mount.
      list.refresh()
    }
  }

  return (
    <div className="agent-switcher">
      <button
        type="button"
        className="icon-btn"
        disabled={disabled}
        aria-expanded={isOpen}
        {...tipLabel(t('chatHistoryAriaLabel'))}
        onClick={toggle}
      >
        <Icon name="clock" size={16} />
      </button>
      {isOpen && <Popover list={list} onClose={close} />}
    </div>
  )
}
