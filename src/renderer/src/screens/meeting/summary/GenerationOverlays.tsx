/*
 * Shows where a generation stands, whichever tab is open. The phase selects either the consent
 * question or a floating card for a running or failed generation, and asksToRegenerate adds the
 * regenerate dialog independently of it. The card also announces its text through say whenever
 * that text changes.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ConsentDialog } from '../../../components/cloud/ConsentDialog.tsx'
import { FloatingCard } from '../../../components/progress/FloatingCard.tsx'
import { ProgressCard } from '../../../components/progress/ProgressCard.tsx'
import { say } from '../../../lib/speech.ts'
import { useAppState } from '../../../state/useApp.ts'
import { RegenerateDialog } from './RegenerateDialog.tsx'
import type { GenerationProps } from './useSummaryGeneration.ts'

/** The dialogs and the pill of a generation, which stay whichever tab is shown. */
export function GenerationOverlays(props: GenerationProps) {
  return (
    <>
      <PhaseOverlay {...props} />
      {props.generation.asksToRegenerate && <RegenerateDialog {...props} />}
    </>
  )
}

function PhaseOverlay({ meeting, generation }: GenerationProps) {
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

  // Busy and failed share this card, so a failure changes it in place. The key remounts it for
  // another meeting, because the wording fixed at mount belongs to one meeting only.
  return <GenerationCard key={meeting.id} meeting={meeting} generation={generation} />
}

function GenerationCard({ meeting, generation }: GenerationProps) {
  const { t } = useTranslation('meetingDetail')
  const { phase } = generation
  // The new summary is there a moment before its generation ends.
  const [replaces] = useState(meeting.summaryGenerated)
  const failed = phase.name === 'failed'
  // A meeting without a summary at mount keeps 'generating' even if summaryGenerated turns true
  // while the phase is still busy.
  const text = failed ? phase.error.text() : t(replaces ? 'regenerating' : 'generating')

  // The summary's own tab has an alert for the failure.
  const isAlerted = useAppState((state) => failed && state.meetingTab === 'summary')
  // An effect event reads the current isAlerted without making it a dependency, so switching tabs
  // doesn't repeat old news; only a new text runs the effect.
  const tell = useEffectEvent((news: string) => isAlerted || say(news))
  useEffect(() => void tell(text), [text])

  return (
    <FloatingCard role="group" aria-label={text}>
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
