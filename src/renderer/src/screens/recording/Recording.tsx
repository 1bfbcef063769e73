/*
 * Arranges the controls, the options and the notes panel for the current width and notes mode.
 * useRecordingLayout owns the measurements and the mode, while the parts take the recording's data
 * from the store themselves, so a tick of the clock does not redraw this component. The only state
 * kept here is whether the cancel question is open.
 */
import { classNames, Resizer } from '@kelo/ui'
import { type CSSProperties, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { NOTES_PANEL_ID, RecordingNotesPanel } from '../../components/notes/RecordingNotesPanel.tsx'
import { CancelRecordingDialog } from './CancelRecordingDialog.tsx'
import { RecordingOptions } from './RecordingOptions.tsx'
import { Clock, CompactTransport, Status, TransportButtons } from './Transport.tsx'
import { useRecordingLayout } from './useRecordingLayout.ts'
import { Waveform } from './Waveform.tsx'
import './recording.css'

/** The screen of a running or paused recording. It holds none of the recording's data. */
export function Recording() {
  const { t } = useTranslation('recording')
  const layout = useRecordingLayout()
  const { narrow, mode, notes, transitionControls } = layout
  const [confirmCancel, setConfirmCancel] = useState(false)
  const expanded = mode === 'expanded'
  // At most one of these two is true, and neither is while the notes are expanded; then the
  // controls are handed to the notes panel instead.
  const showsFullControls = !narrow && !expanded
  const showsStackedControls = narrow && !expanded
  const askToCancel = () => setConfirmCancel(true)
  // The size reaches the stylesheet as a custom property, for example 380 as "380px".
  // CSSProperties knows no such name, so the type is widened for it.
  const style: CSSProperties & { '--notes-size': string } = { '--notes-size': `${notes.value}px` }

  // During a transition a second set of controls may be drawn over the layout. Being inert keeps
  // this one out of the focus order and away from clicks meanwhile. It gets no onCancel, so there
  // is no Cancel button in the expanded notes.
  const focusControls = (
    <div className="rec-focus-controls" inert={transitionControls !== null}>
      <CompactTransport narrow={narrow} />
    </div>
  )

  // The stacked wrapper stays mounted, hidden and empty, even when its controls are not drawn.
  // useLayoutSize looks at its ref once, on mount, so a wrapper rendered only later would never be
  // measured and the notes' height would be computed from the initial 48 px.
  return (
    <>
      <div
        ref={layout.areaRef}
        className={classNames('rec-layout', narrow ? 'narrow' : 'wide', mode)}
        style={style}
      >
        {transitionControls?.bounds && (
          <div className="rec-transition-controls" style={transitionControls.bounds}>
            <CompactTransport narrow onCancel={askToCancel} />
          </div>
        )}
        <div
          ref={layout.stackedRef}
          className="rec-compact-controls"
          hidden={!showsStackedControls}
        >
          {showsStackedControls && <CompactTransport narrow onCancel={askToCancel} />}
        </div>

        <div className="rec-column" hidden={expanded}>
          {showsFullControls && (
            <div className="rec-stage">
              <Status />
              <Clock />
              <Waveform />
            </div>
          )}
          <RecordingOptions />
          {showsFullControls && <TransportButtons narrow={false} onCancel={askToCancel} />}
        </div>

        {mode === 'ordinary' && (
          <Resizer
            className="rec-notes-resizer"
            side="left"
            axis={narrow ? 'y' : 'x'}
            {...notes}
            label={t('notesResize')}
            controls={NOTES_PANEL_ID}
            onResize={layout.dragSeparatorTo}
            onKeyboardResize={layout.resizeNotes}
          />
        )}
        <RecordingNotesPanel
          mode={mode}
          onModeChange={layout.setMode}
          onTransitionControlsChange={layout.setTransitionControls}
          controls={expanded && focusControls}
        />
      </div>
      {confirmCancel && <CancelRecordingDialog onClose={() => setConfirmCancel(false)} />}
    </>
  )
}
