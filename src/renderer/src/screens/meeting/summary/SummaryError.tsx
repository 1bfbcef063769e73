/*
 * Shows why a generation failed, with a second line when the transcript exceeded the model and the
 * notes were included.
 */
import { useTranslation } from 'react-i18next'
import { SheetAlert } from '../Sheet.tsx'
import type { GenerationPhase } from './generation.ts'

export function SummaryError({ phase }: { phase: GenerationPhase }) {
  const { t } = useTranslation('notes')
  if (phase.name !== 'failed') return null
  return (
    <SheetAlert>
      <p>{phase.error.text()}</p>
      {phase.notesHint && <p>{t('summaryTooLongHint')}</p>}
    </SheetAlert>
  )
}
