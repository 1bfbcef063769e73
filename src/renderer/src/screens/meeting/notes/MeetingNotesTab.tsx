/*
 * Lets the user edit a meeting's notes, export them and see how much room is left. `useNotesVisit`
 * supplies the list in two forms and takes the edits: each change goes to `change`, and leaving
 * the editor calls `flush`. The form called `inEditor` feeds the editor and the empty state, while
 * `notes` feeds the export and the budget. A failed save shows as an alert below the editor, which
 * stays usable.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { NotesEditor } from '@kelo/ui'
import { NOTES_MAX_TOTAL_CHARS, notesCharCount } from '@kelo/validation'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { noteExportLine } from '../../../../../shared/meetings/noteLine.ts'
import { NotesBudget } from '../../../components/notes/NotesBudget.tsx'
import { NoteTypeChip } from '../../../components/notes/NoteTypeChip.tsx'
import { hostPlatform } from '../../../lib/browser/platform.ts'
import { noteTypeWord } from '../../../lib/meetings/noteTypeWord.ts'
import { useAppActions } from '../../../state/useApp.ts'
import { ExportButtons } from '../export/ExportButtons.tsx'
import { EmptyState, Sheet, SheetAlert } from '../Sheet.tsx'
import { NoteTime } from './NoteTime.tsx'
import { useNotesVisit } from './useNotesVisit.ts'
import './notes.css'

interface MeetingNotesTabProps {
  meeting: ListedMeeting
  /**
   * Decides whether the times beside the notes are buttons that play from there or plain text.
   */
  audioAvailable: boolean
}

export function MeetingNotesTab({ meeting, audioAvailable }: MeetingNotesTabProps) {
  const { t } = useTranslation('notes')
  const { track } = useAppActions()
  const { notes, inEditor, failed, change, flush } = useNotesVisit(meeting)
  // True while the focus is inside the editor's wrapper, so the empty state makes way as soon as
  // the user enters an empty list. React sends focus events up through portals too, hence the
  // `contains` test: focus landing in something drawn elsewhere on the page does not count as
  // editing.
  const [editing, setEditing] = useState(false)

  // The empty state needs three things: no notes in the editor, no failed save and no focus. A
  // list that was emptied but could not be saved therefore shows the alert alone.
  return (
    <Sheet
      className="meeting-notes"
      caption={t('eyebrow')}
      actions={
        <ExportButtons
          text={() => notes.map((note) => noteExportLine(note, noteTypeWord)).join('\n')}
          fileName={t('downloadName', { title: meeting.title })}
          disabled={notes.length === 0}
          onExported={(kind) => track('notes_exported', { kind })}
        />
      }
    >
      {inEditor.length === 0 && !failed && !editing && (
        <EmptyState icon="message" title={t('emptyTitle')}>
          <p>{t('emptySub')}</p>
        </EmptyState>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only watches the focus of the editor */}
      <div onFocus={(event) => setEditing(event.currentTarget.contains(event.target))}>
        <NotesEditor
          notes={inEditor}
          ariaLabel={t('eyebrow')}
          placeholder={t(hostPlatform() === 'darwin' ? 'placeholderMac' : 'placeholderWin')}
          maxTotalChars={NOTES_MAX_TOTAL_CHARS}
          mintId={() => crypto.randomUUID()}
          onChange={change}
          onBlur={() => {
            // With the list still empty, this brings the empty state back; the flush hands over
            // what was typed on leaving.
            setEditing(false)
            flush()
          }}
          renderTime={({ atSec }) => <NoteTime atSec={atSec} playable={audioAvailable} />}
          renderChip={({ type, atSec }, setType) => (
            <NoteTypeChip {...{ type, atSec }} onChange={setType} />
          )}
        />
      </div>
      {failed && <SheetAlert>{t('saveError')}</SheetAlert>}
      <NotesBudget used={notesCharCount(notes)} />
    </Sheet>
  )
}
