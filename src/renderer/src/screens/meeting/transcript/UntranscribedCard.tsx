/*
 * Stands in for the transcript of a meeting that has none and starts the transcription. The
 * meeting's stored status decides between the first offer, a retry and a busy button, while the
 * app state adds the queue position and the reason for a failure.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { BUSY_BUTTON } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { meetingTranscriptionJob } from '../../../state/jobs/slots.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { transcriptionFailure } from '../meetingJobs.ts'
import { EmptyState } from '../Sheet.tsx'

/** Offers the transcription. Its progress and its cancel are on the floating job card. */
export function UntranscribedCard({ meeting }: { meeting: ListedMeeting }) {
  const { t } = useTranslation('meetingDetail')
  const { transcribeMeeting } = useAppActions()
  // Refines the running status only. A job that is queued while the status says otherwise does not
  // change the button.
  const queued = useAppState((s) => meetingTranscriptionJob(s, meeting.id) === 'queued')
  const failure = useAppState((s) => transcriptionFailure(meeting, s))
  const running = meeting.transcriptStatus === 'running'
  const failed = meeting.transcriptStatus === 'error'

  // Running is tested first: it gives the queued or the transcribing text, and any other status
  // gives the retry or the first offer.
  function buttonText() {
    if (!running) return t(failed ? 'transcribeRetry' : 'transcribe')
    return t(queued ? 'transcribeQueued' : 'transcribing')
  }

  return (
    <div className="card">
      <EmptyState icon="doc" title={t('untranscribedTitle')}>
        {failed ? (
          <p className="transcript-failure">{failure ?? t('transcribeFailed')}</p>
        ) : (
          <p>{t('untranscribedSub')}</p>
        )}
        <button
          type="button"
          className="btn primary"
          onClick={() => transcribeMeeting(meeting.id)}
          {...(running && BUSY_BUTTON)}
        >
          {buttonText()}
        </button>
      </EmptyState>
    </div>
  )
}
