import { classNames } from '@kelo/ui'
import { NOTES_COUNTER_FROM, NOTES_MAX_TOTAL_CHARS } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { formatLocale } from '../../i18n/i18n.ts'
import './noteWidgets.css'

interface NotesBudgetProps {
  used: number
  counterKey?: 'notes:counter' | 'recording:notesCounter'
}

/** How many of the notes' characters are used, shown only once few are left. */
export function NotesBudget({ used, counterKey = 'notes:counter' }: NotesBudgetProps) {
  const { t, i18n } = useTranslation(['notes', 'recording'])
  if (used < NOTES_COUNTER_FROM) return null

  const isFull = used >= NOTES_MAX_TOTAL_CHARS
  // The limit beside it is written with a plain space.
  const count = used.toLocaleString(formatLocale(i18n.language)).replace(/\s/g, ' ')
  return (
    <div className={classNames('notes-budget', isFull && 'danger')}>
      <span className="mono">{t(counterKey, { used: count })}</span>
      {isFull && <p role="status">{t('limitReached')}</p>}
    </div>
  )
}
