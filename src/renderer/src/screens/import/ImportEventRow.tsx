/*
 * Draws a read-only row that names the event an import is to be linked to, with its day and hours
 * in the interface language.
 */
import { useTranslation } from 'react-i18next'
import { tipIfClipped } from '../../components/tooltip/tip.ts'
import type { ImportPrefill } from '../../state/imports/preflight.ts'
import { formatEventDayAndRange } from '../calendar/formatEventDayAndRange.ts'
import { Row } from './rows.tsx'

export function EventRow({ prefill }: { prefill: ImportPrefill }) {
  const { t, i18n } = useTranslation('importAndModels', { keyPrefix: 'eventLink' })
  const when = formatEventDayAndRange(prefill.startedAtMs, prefill.durationMin, i18n.language)
  // The title here is the event's own, which stays as it is when the user edits the import's.
  const text = t('value', { title: prefill.eventTitle, ...when })

  return (
    <Row label={t('label')}>
      <span className="muted ellipsis" {...tipIfClipped(text)}>
        {text}
      </span>
    </Row>
  )
}
