/*
 * Offers to generate a summary for a meeting: the user picks a template, decides on the notes and
 * presses the button. The choices are written to the generation from the props, and its phase
 * comes back to make the button busy, turn it into a retry or take it away. A meeting that isn't
 * transcribed also gets a hint with the way to transcribe it.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { BUSY_BUTTON, Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { tipLabel } from '../../../components/tooltip/tip.ts'
import { isTranscribed } from '../../../lib/meetings/meetingFacts.ts'
import { meetingTranscriptionJob } from '../../../state/jobs/slots.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { EmptyState } from '../Sheet.tsx'
import { IncludeNotesSwitch, TemplateChips } from './GenerationChoices.tsx'
import { SummaryError } from './SummaryError.tsx'
import type { GenerationProps } from './useSummaryGeneration.ts'

export function GenerateCard({ meeting, generation }: GenerationProps) {
  const { t } = useTranslation('meetingDetail')
  const { openSettings } = useAppActions()
  // templateId is undefined while the template list is empty, which keeps the button disabled.
  const { phase, templateId } = generation
  const busy = phase.name === 'busy'
  // A failure marked quota or tooLong takes the button away, while any other leaves it as a retry.
  // The marks last for one visit: on the next, visit() in the generation reduces the error to its
  // text, and the button is back.
  const mayStart = phase.name !== 'failed' || !(phase.error.quota || phase.error.tooLong)

  return (
    <div className="card summary-offer">
      <EmptyState icon="sparkle" title={t('generateSummaryTitle')}>
        <p>{t('chooseTemplateLead')}</p>
        <TemplateChips selectedId={templateId} onSelect={generation.chooseTemplate}>
          <button
            type="button"
            className="chip summary-new-template"
            {...tipLabel(t('createTemplate'))}
            onClick={() => openSettings('templates')}
          >
            <Icon name="plus" size={14} />
          </button>
        </TemplateChips>
        <SummaryError phase={phase} />
        <IncludeNotesSwitch meeting={meeting} generation={generation} />
        {mayStart && (
          <button
            type="button"
            className="btn primary"
            disabled={!templateId || !isTranscribed(meeting)}
            onClick={() => templateId && generation.start(meeting, templateId)}
            {...(busy && BUSY_BUTTON)}
          >
            {busy ? <span className="spinner" /> : <Icon name="sparkle" size={15} />}
            {t(phase.name === 'failed' ? 'retry' : 'generate')}
          </button>
        )}
        {!isTranscribed(meeting) && <TranscriptionHint meeting={meeting} />}
      </EmptyState>
    </div>
  )
}

/** Why there can be no summary yet, and what to do about it. */
function TranscriptionHint({ meeting }: { meeting: ListedMeeting }) {
  const { t } = useTranslation('meetingDetail')
  const { transcribeMeeting } = useAppActions()
  // Matters only while transcriptStatus is 'running': that status also covers a job still waiting
  // its turn, and the job itself tells the two apart.
  const queued = useAppState((s) => meetingTranscriptionJob(s, meeting.id) === 'queued')

  if (meeting.transcriptStatus === 'running') {
    return <p className="summary-hint">{t(queued ? 'summaryHintQueued' : 'summaryHintRunning')}</p>
  }

  // Every status but 'running' and 'error' gets the plain offer to transcribe; after an error the
  // same action is worded as a retry.
  const failed = meeting.transcriptStatus === 'error'
  return (
    <p className="summary-hint">
      <span>{t(failed ? 'summaryHintError' : 'transcribeFirstHint')}</span>
      <button type="button" className="link-btn" onClick={() => transcribeMeeting(meeting.id)}>
        {t(failed ? 'transcribeRetry' : 'transcribe')}
      </button>
    </p>
  )
}
