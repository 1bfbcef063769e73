import { formatNoteTc } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { tip } from '../tooltip/tip.ts'
import './noteWidgets.css'

/** The time of a note in a running recording; a note that is still empty has none. */
export function NoteTime({ atSec }: { atSec?: number | undefined }) {
  const { t } = useTranslation('recording')
  const time = atSec === undefined ? null : formatNoteTc(atSec)
  const spoken = time ? t('notesTimeAria', { time }) : t('notesMissingTime')
  return (
    <span className="note-time mono muted" {...tip(time ? null : spoken)}>
      <span aria-hidden>{time ?? '--:--'}</span>
      <span className="sr-only">{spoken}</span>
    </span>
  )
}
