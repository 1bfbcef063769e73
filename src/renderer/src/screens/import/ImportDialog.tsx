/*
 * Shows the questions about an audio or video file and turns the answers into an import request.
 * The host picks the file from the app state, holds a new one back while a note's dialog is open,
 * and keys the dialog by the whole record. The dialog keeps its answers in a local form, which
 * reaches the app only when the user confirms.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { DateTimeField } from '../../components/dateTime/DateTimeField.tsx'
import { ParticipantStepper } from '../../components/steppers/ParticipantStepper.tsx'
import type { MediaPreflight } from '../../state/imports/preflight.ts'
import { readStoredTranscribeOnStop } from '../../state/preferences.ts'
import { useAppActions, useAppState, useRenamedProject } from '../../state/useApp.ts'
import { useOnShown } from '../gate/useOnShown.ts'
import { EventRow } from './ImportEventRow.tsx'
import { PreflightFrame } from './PreflightFrame.tsx'
import { initialMediaForm, linkedEvent, mediaImportOpts } from './preflightForm.ts'
import { ProjectRow, Row, SwitchRow } from './rows.tsx'

/** Asks how an audio or video file is to be filed, before its import starts. */
export function ImportDialogHost() {
  const file = useAppState((state) => state.importDialog)
  const isCovered = useAppState((state) => state.noteImportDialog !== null)
  // Opening under a note's dialog would take the keyboard from the one that the user sees.
  const [openPath, setOpenPath] = useState<string>()
  // Under a note's dialog, only the path that was already open stays on screen. If another file
  // replaces it there, `shown` becomes null and the new file waits until the note's dialog is
  // gone.
  const shown = !isCovered || file?.path === openPath ? file : null
  // Set during render, so React renders again before it draws; the comparison ends the loop once
  // both paths agree, with undefined for no file.
  if (shown?.path !== openPath) setOpenPath(shown?.path)

  // The same file may be attached to an event while its first dialog is put away.
  return shown && <ImportDialog key={JSON.stringify(shown)} file={shown} />
}

function ImportDialog({ file }: { file: MediaPreflight }) {
  const { t } = useTranslation('importAndModels', { keyPrefix: 'importDialog' })
  const { cancelImport, confirmImport, track } = useAppActions()
  const project = useAppState((state) => state.defaultProject)
  const [form, setForm] = useState(() =>
    initialMediaForm(file, {
      project,
      transcribe: readStoredTranscribeOnStop(),
      nowMs: Date.now(),
    }),
  )
  // Spreads the form of this render, so a second call in the same handler would undo the first;
  // fields that change together go in one call.
  const change = (fields: Partial<typeof form>) => setForm({ ...form, ...fields })
  // Where the project has no successor, as after a deletion, the form falls back to the default
  // project.
  useRenamedProject(({ name, successor }) => {
    if (name === form.project) change({ project: successor ?? project })
  })
  const event = linkedEvent(file)

  // A retry asks about the same file again and is not counted as an opening.
  useOnShown(() => {
    if (!file.retry) track('import_dialog_opened')
  })

  return (
    <PreflightFrame
      file={file}
      icon="upload"
      wording="importDialog"
      title={form.title}
      onTitle={(title) => change({ title })}
      onConfirm={() => confirmImport(mediaImportOpts(file, form))}
      onCancel={cancelImport}
    >
      {event && <EventRow prefill={event} />}
      <Row label={t('dateLabel')}>
        <DateTimeField
          valueMs={form.startedAtMs}
          onChange={(startedAtMs) => change({ startedAtMs, undated: false })}
        />
      </Row>
      <ProjectRow
        label={t('projectLabel')}
        value={form.project}
        onChange={(project) => change({ project })}
      />
      <SwitchRow
        label={t('transcribeLabel')}
        value={form.transcribe}
        onChange={(transcribe) => change({ transcribe })}
      />
      <div className="preflight-fold" inert={!form.transcribe}>
        <Row label={t('participantsLabel')}>
          <ParticipantStepper
            value={form.participantCount}
            onChange={(participantCount) => change({ participantCount })}
            autoLabel={t('participantsAuto')}
            decrementAriaLabel={t('decrementAriaLabel')}
            incrementAriaLabel={t('incrementAriaLabel')}
            countAriaLabel={t('countAriaLabel')}
          />
        </Row>
      </div>
    </PreflightFrame>
  )
}
