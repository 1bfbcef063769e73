/*
 * Asks for a template and the notes choice before a summary is generated again. The template stays
 * in the dialog's own state until the user confirms, whereas the notes switch changes the
 * generation at once.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { QuestionDialog } from '../../../components/modal/QuestionDialog.tsx'
import { IncludeNotesSwitch, TemplateChips } from './GenerationChoices.tsx'
import type { GenerationProps } from './useSummaryGeneration.ts'

/** The template chosen here serves this one generation. */
export function RegenerateDialog({ meeting, generation }: GenerationProps) {
  const { t } = useTranslation(['meetingDetail', 'common'])
  // Seeds the first render only, and is undefined if the template list was still empty then; the
  // fallback below covers that.
  const [chosenId, setChosenId] = useState(generation.templateId)
  // The list may arrive only now.
  const templateId = chosenId ?? generation.templateId

  function regenerate() {
    generation.closeRegenerate()
    // start() needs a definite id, and templateId can still be undefined here.
    if (templateId) void generation.start(meeting, templateId)
  }

  return (
    <QuestionDialog
      className="summary-regenerate"
      icon="sparkle"
      title={t('regenerateSummaryTitle')}
      sub={t('regenerateSummaryBody')}
      cancelLabel={t('common:cancel')}
      confirmLabel={t('regenerateSummary')}
      canConfirm={Boolean(templateId)}
      onCancel={generation.closeRegenerate}
      onConfirm={regenerate}
    >
      <TemplateChips selectedId={templateId} onSelect={setChosenId} />
      <IncludeNotesSwitch meeting={meeting} generation={generation} />
    </QuestionDialog>
  )
}
