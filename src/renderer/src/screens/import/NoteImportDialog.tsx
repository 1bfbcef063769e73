/*
 * Asks for the title, project and time of a text document, and passes the answers on when the user
 * confirms. The outer component follows the record in the app state and gives each new one a fresh
 * form. What the form shows depends on the event: with one the time is settled, without one a
 * switch chooses between a timed meeting and a bare date.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { DateTimeField } from '../../components/dateTime/DateTimeField.tsx'
import { DurationStepper } from '../../components/steppers/DurationStepper.tsx'
import type { NotePreflight } from '../../state/imports/preflight.ts'
import { useAppActions, useAppState, useRenamedProject } from '../../state/useApp.ts'
import { EventRow } from './ImportEventRow.tsx'
import { PreflightFrame } from './PreflightFrame.tsx'
import { initialNoteForm, linkedEvent, noteImportOpts } from './preflightForm.ts'
import { ProjectRow, Row, SwitchRow } from './rows.tsx'

/** Asks how a text document is to be filed. */
export function NoteImportDialog() {
  // The next file follows without a gap and may look just the same, yet it starts afresh. So the
  // record is told by its identity, which a selection compares only inside a wrapper.
  const { file } = useAppState((state) => ({ file: state.noteImportDialog }))
  // `turn` counts the changes of the record, those to null included, and serves as the key: two
  // equal records in a row still get different keys.
  const [shown, setShown] = useState({ file, turn: 0 })
  // Setting state here makes React drop this pass and render again, so the new file never meets
  // the form of the old key.
  if (shown.file !== file) setShown({ file, turn: shown.turn + 1 })

  return file && <NoteForm key={shown.turn} file={file} />
}

/**
 * Start, length and bare date are separate fields of the form, so flipping the switch back and
 * forth loses none of them. Picking a start also clears `undated`; picking a bare date leaves it.
 */
function NoteForm({ file }: { file: NotePreflight }) {
  const { t } = useTranslation('importAndModels', { keyPrefix: 'noteImportDialog' })
  const { cancelNoteImport, confirmNoteImport } = useAppActions()
  const project = useAppState((state) => state.defaultProject)
  const [form, setForm] = useState(() => initialNoteForm(file, { project, nowMs: Date.now() }))
  const change = (fields: Partial<typeof form>) => setForm({ ...form, ...fields })
  // Without this the form could send the name of a project that has since been renamed or deleted.
  useRenamedProject(({ name, successor }) => {
    if (name === form.project) change({ project: successor ?? project })
  })
  const event = linkedEvent(file)

  return (
    <PreflightFrame
      file={file}
      icon="doc"
      wording="noteImportDialog"
      title={form.title}
      onTitle={(title) => change({ title })}
      onConfirm={() => confirmNoteImport(noteImportOpts(file, form))}
      onCancel={cancelNoteImport}
    >
      {event ? (
        <EventRow prefill={event} />
      ) : (
        <SwitchRow
          label={t('meetingToggle')}
          value={form.timed}
          onChange={(timed) => change({ timed })}
        />
      )}
      {!event && form.timed && (
        <>
          <Row label={t('startLabel')}>
            <DateTimeField
              valueMs={form.startMs}
              onChange={(startMs) => change({ startMs, undated: false })}
            />
          </Row>
          <Row label={t('durationLabel')}>
            <DurationStepper
              value={form.durationMin}
              startMs={form.startMs}
              onChange={(durationMin) => change({ durationMin })}
            />
          </Row>
        </>
      )}
      {!event && !form.timed && (
        <Row label={t('dateLabel')}>
          <DateTimeField dateOnly valueMs={form.dateMs} onChange={(dateMs) => change({ dateMs })} />
        </Row>
      )}
      <ProjectRow
        label={t('projectLabel')}
        value={form.project}
        onChange={(project) => change({ project })}
      />
    </PreflightFrame>
  )
}
