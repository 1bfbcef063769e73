/*
 * Picks what the summary tab shows, the first match winning: the summary, a card for a meeting
 * without speech, the offer to generate, or, for want of an account, the offline notice or a
 * sign-in prompt.
 */
import { useTranslation } from 'react-i18next'
import { CloudOffline } from '../../../components/cloud/CloudOffline.tsx'
import { isSpeechless, summaryOf } from '../../../lib/meetings/meetingFacts.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { EmptyState, NoSpeechCard } from '../Sheet.tsx'
import { GenerateCard } from './GenerateCard.tsx'
import { SummarySheet } from './SummarySheet.tsx'
import type { GenerationProps } from './useSummaryGeneration.ts'
import './summary.css'

export function SummaryTab(props: GenerationProps) {
  const { t } = useTranslation('meetingDetail')
  const { requestSignIn } = useAppActions()
  const hasAccount = useAppState((s) => s.auth !== null)
  const offlineSignedIn = useAppState((s) => s.offlineSignedIn)
  const summary = summaryOf(props.meeting)

  // Comes before the account check, so an existing summary stays readable when signed out.
  if (summary !== null) return <SummarySheet {...props} summary={summary} />
  // A speechless meeting that has notes goes on to the checks below, since notes can be included
  // in a summary too.
  if (isSpeechless(props.meeting) && props.meeting.notes.length === 0) return <NoSpeechCard />
  if (hasAccount) return <GenerateCard {...props} />
  return (
    <div className="card">
      {offlineSignedIn ? (
        <CloudOffline />
      ) : (
        <EmptyState icon="sparkle" title={t('generateSummaryTitle')}>
          <p>{t('summaryGuestLead')}</p>
          <button type="button" className="btn primary" onClick={() => requestSignIn()}>
            {t('summaryGuestSignIn')}
          </button>
        </EmptyState>
      )}
    </div>
  )
}
