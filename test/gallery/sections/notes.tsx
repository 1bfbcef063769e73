/*
 * Runs the notes editor against an owner that supplies its content and takes its saves. The time
 * is a hand-driven clock, so stamps are predictable in a test. How a note's time and type look is
 * decided here, through the render callbacks.
 */
import { NotesEditor, type NotesEditorNote } from '@kelo/ui'
import { formatNoteTc, NOTES_MAX_TOTAL_CHARS } from '@kelo/validation'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { Outside, useOwner } from '../editorOwner.tsx'
import { report } from '../report.ts'
import { Specimen, sample } from '../specimen.tsx'

export function Section() {
  const { t } = useTranslation('notes')
  // The incoming note has neither time nor type, so it shows '--:--' and the label for 'none'. The
  // second content is empty, which brings up the editor without notes.
  const owner = useOwner<NotesEditorNote[]>({
    first: [
      { id: 'a', text: sample('Бюджет 10к', 'Budget is 10k'), atSec: 60 },
      {
        id: 'b',
        text: sample(
          'Обновить смету до пятницы\nи показать её финансам',
          'Update the estimate by Friday\nand show it to finance',
        ),
        type: 'task',
        atSec: 342,
      },
    ],
    second: [],
    incoming: [{ id: 'c', text: 'Written elsewhere' }],
  })
  // A ref, since moving the clock needs no new render: stampTime reads it when called. Two clicks
  // make it 120 seconds.
  const clock = useRef(0)

  // The chip clears a type that is set and otherwise sets 'agreement', so 'task' takes two clicks
  // to become 'agreement'.
  return (
    <Specimen title="Notes" column>
      {owner.controls}
      <div className="specimen-row">
        <Outside onClick={() => (clock.current += 60)}>A minute passes</Outside>
      </div>
      <div className="card gallery-editor">
        <NotesEditor
          key={owner.key}
          notes={owner.content}
          onChange={owner.save}
          onBlur={() => report('blur')}
          ariaLabel={t('eyebrow')}
          placeholder={t('placeholderWin')}
          maxTotalChars={NOTES_MAX_TOTAL_CHARS}
          mintId={() => crypto.randomUUID()}
          stampTime={() => clock.current}
          renderTime={({ atSec }) => (
            <span className="mono muted">
              {atSec === undefined ? '--:--' : formatNoteTc(atSec)}
            </span>
          )}
          renderChip={({ type }, setType) => (
            <button
              type="button"
              className="tag"
              onClick={() => setType(type ? undefined : 'agreement')}
            >
              {t(`type.${type ?? 'none'}`)}
            </button>
          )}
        />
      </div>
    </Specimen>
  )
}
