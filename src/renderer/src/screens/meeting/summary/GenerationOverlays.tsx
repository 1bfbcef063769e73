import { useTranslation } from 'react-i18next'
import { ConsentDialog } from '../../../components/cloud/ConsentDialog.tsx'
import { FloatingCard } from '../../../components/progress/FloatingCard.tsx'
import { ProgressCard } from '../../../components/progress/ProgressCard.tsx'
import type { GenerationProps } from './useSummaryGeneration.ts'

/** The consent dialog and the pill, by which a generation is followed from any tab. */
export function GenerationOverlays({ meeting, generation }: GenerationProps) {
  const { t } = useTranslation('meetingDetail')
  const { phase } = generation

  if (phase.name === 'idle') return null
  if (phase.name === 'consent') {
    return (
      <ConsentDialog
        titleId="meeting-consent-title"
        confirmLabel={t('consentAgree')}
        onCancel={generation.dismiss}
        onConfirm={generation.confirmConsent}
      />
    )
  }

  const failed = phase.name === 'failed'
  const text = failed
    ? phase.error.text
    : t(meeting.summaryGenerated ? 'regenerating' : 'generating')
  return (
    <FloatingCard role="status" aria-label={text}>
      <ProgressCard
        icon="sparkle"
        label={`${meeting.title} · ${text}`}
        error={failed}
        action={
          failed
            ? { icon: 'x', label: t('dismiss'), onClick: generation.dismiss }
            : { icon: 'x', label: t('cancel'), onClick: generation.cancel }
        }
      />
    </FloatingCard>
  )
}
