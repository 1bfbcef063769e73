/*
 * Frames the live notes in a panel with a header, whose two buttons ask `usePanelModes` for
 * another mode. The mode itself belongs to the caller and comes back as a prop, while the hook
 * supplies the refs it measures and scrolls by. The notes stay mounted in each mode, as a
 * collapsed body is merely hidden and inert.
 */
import { Icon } from '@kelo/ui'
import { type MouseEvent, type ReactNode, useId } from 'react'
import { useTranslation } from 'react-i18next'
import { tipLabel } from '../tooltip/tip.ts'
import { LiveNotes } from './LiveNotes.tsx'
import { type PanelModeProps, usePanelModes } from './usePanelModes.ts'
import './recordingNotesPanel.css'

export const NOTES_PANEL_ID = 'recording-notes'

interface RecordingNotesPanelProps extends PanelModeProps {
  /** Stands in the header, between the title and the expand button. */
  controls?: ReactNode
}

/** Must be a direct child of the screen's layout, against which it measures its motions. */
export function RecordingNotesPanel({ controls, ...modeProps }: RecordingNotesPanelProps) {
  const { t } = useTranslation('recording')
  const id = useId()
  const { panel, body, list, moving, changeMode } = usePanelModes(modeProps)
  // A collapsing body turns inert at once but is hidden only when `moving` ends, so it stays in
  // sight during the motion.
  const open = modeProps.mode !== 'collapsed'
  const expanded = modeProps.mode === 'expanded'

  function toggle(click: MouseEvent<HTMLElement>) {
    // The focus must not be left in a body that turns inert.
    if (open) click.currentTarget.focus({ preventScroll: true })
    // An expanded panel collapses directly too, and a collapsed one opens as ordinary even if it
    // was expanded before.
    changeMode(open ? 'collapsed' : 'ordinary', click)
  }

  // Preventing the press's default keeps the focus and caret in the notes, and the click still
  // follows. With the focus elsewhere, the button may take it as usual.
  function leaveFocusInEditor(press: MouseEvent) {
    if (list.current?.contains(document.activeElement)) press.preventDefault()
  }

  return (
    <section
      ref={panel}
      id={NOTES_PANEL_ID}
      className="rec-notes card"
      aria-labelledby={`${id}-title`}
      data-moving={moving || undefined}
    >
      <header className="rec-notes-head">
        <h2 id={`${id}-title`}>
          <button
            type="button"
            className="rec-notes-toggle"
            aria-expanded={open}
            aria-controls={`${id}-body`}
            onClick={toggle}
          >
            {t('notesTitle')}
            <Icon name="chevronDown" size={15} />
          </button>
        </h2>
        {controls}
        <button
          type="button"
          className="icon-btn rec-notes-expand"
          {...tipLabel(t(expanded ? 'notesRestore' : 'notesExpand'))}
          onMouseDown={leaveFocusInEditor}
          onClick={(click) => changeMode(expanded ? 'ordinary' : 'expanded', click)}
        >
          <Icon name={expanded ? 'restore' : 'expand'} size={17} />
        </button>
      </header>
      <div
        ref={body}
        id={`${id}-body`}
        className="rec-notes-body"
        hidden={!open && !moving}
        inert={!open}
      >
        <LiveNotes list={list} />
      </div>
    </section>
  )
}
