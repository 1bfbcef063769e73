import { classNames, Icon, KeloAgentMark, Resizer } from '@kelo/ui'
import { type KeyboardEvent, type ReactNode, useId } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import type { Presentation } from './presentation.ts'
import { AgentChatSwitcher } from './switcher/AgentChatSwitcher.tsx'

interface RailProps {
  presentation: Presentation
  activity: ReactNode
  children: ReactNode
}

/** The panel's frame: its header, its edge and its place in the order of the keyboard. */
export function Rail({ presentation, activity, children }: RailProps) {
  const { t } = useTranslation('agentPanel')
  const { toggleAgent, setAgentWidth, setResizingPanel } = useAppActions()
  const width = useAppState((state) => state.agentWidth)
  const titleId = useId()
  const compact = presentation === 'compact'

  /** Unlike a way to another screen, it leads back to the button that opened the panel. */
  function hide(): void {
    flushSync(toggleAgent)
    document.querySelector<HTMLElement>('.agent-toggle')?.focus()
  }

  // An open pop-up or dialog takes the key before it gets here.
  function closeOnEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.defaultPrevented || event.nativeEvent.isComposing) return
    event.stopPropagation()
    hide()
  }

  return (
    <aside
      className={classNames('agent-rail', compact && 'compact')}
      hidden={presentation === 'hidden'}
      tabIndex={-1}
      aria-labelledby={titleId}
      onKeyDown={compact ? closeOnEscape : undefined}
    >
      {!compact && (
        <Resizer
          side="left"
          onResize={(x) => setAgentWidth(window.innerWidth - x)}
          onDragStart={() => setResizingPanel(true)}
          onDragEnd={() => setResizingPanel(false)}
        />
      )}
      {/* With a width of its own, the content does not reflow while the column slides open. */}
      <div className="agent-rail-inner" style={compact ? undefined : { width }}>
        <header className="rail-hdr-bar">
          <span className="ic">
            <KeloAgentMark size={18} />
          </span>
          <div className="agent-head-name">
            <h2 id={titleId} className="ellipsis">
              {t('agentName')}
            </h2>
            <p className="ellipsis muted">{t('agentSubtitle')}</p>
          </div>
          <AgentChatSwitcher presentation={presentation} />
          <button
            type="button"
            className="icon-btn"
            aria-label={t('hideAgentAriaLabel')}
            onClick={hide}
          >
            <Icon name="panelRight" size={18} />
          </button>
          {compact && <div className="rail-activity">{activity}</div>}
        </header>
        {children}
      </div>
    </aside>
  )
}
