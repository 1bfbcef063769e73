/*
 * Draws the current background job as a floating card with its progress, its queue and a cross.
 * The job, its percentage and the queued titles are read from the store, and the cross and the
 * card click go back through store actions. Cancelling a recording that exists nowhere else first
 * passes through a question, whose open state is local to the card.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { QuestionDialog } from '../../components/modal/QuestionDialog.tsx'
import { FloatingCard } from '../../components/progress/FloatingCard.tsx'
import { ProgressCard } from '../../components/progress/ProgressCard.tsx'
import type { State } from '../../state/appStore.ts'
import { jobLabel, jobText } from '../../state/jobs/jobText.ts'
import type { ImportJob } from '../../state/jobs/slots.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'

const useTexts = () => useTranslation('importAndModels', { keyPrefix: 'importProgressPill' }).t

/** Until recognition ends, the job is all there is of a recording. */
const holdsOnlyCopy = (job: ImportJob) => job.source === 'recording' && job.phase === 'asr'

/**
 * Returns a translation key, not text. The sole-copy case is tested first because its cross opens
 * a question instead of cancelling at once.
 */
function cancelLabelOf(job: ImportJob) {
  if (holdsOnlyCopy(job)) return 'cancelRecordingAriaLabel'
  if (job.phase === 'diarization') return 'cancelDiarizationAriaLabel'
  return job.source === 'transcribeDeferred' ? 'cancelDeferredAriaLabel' : 'cancelAriaLabel'
}

/**
 * Progress is stored as a fraction: 0.5 becomes 50. Recognition has one shared value, while a
 * split by speakers has one per meeting; a meeting without an entry yet counts as 0.
 */
function percentDone({ importJob, recordingProgress, diarizationProgress }: State): number {
  if (importJob?.phase === 'asr') return Math.round(recordingProgress * 100)
  return Math.round((diarizationProgress[importJob?.meetingId ?? ''] ?? 0) * 100)
}

/** An error card that waits to be dismissed is no work. */
function titlesOfQueuedWork({ queuedRecordingJobs }: State): string[] {
  return queuedRecordingJobs.filter(({ phase }) => phase !== 'error').map(({ title }) => title)
}

/** The visible background job: an import, a transcription or a split by speakers. */
export function ImportProgressPill() {
  const job = useAppState((state) => state.importJob)
  return job && <JobCard job={job} />
}

/**
 * The question shows only while askedAbout is the very object in job. When the next job moves up,
 * the comparison fails and the question closes without an effect to reset it. A new object for the
 * same job closes it too.
 */
function JobCard({ job }: { job: ImportJob }) {
  const t = useTexts()
  const { openMeeting, cancelImportJob, dismissImportJob } = useAppActions()
  const pct = useAppState(percentDone)
  const queued = useAppState(titlesOfQueuedWork)
  // The question is about one job: it must never stay open over the recording that moves up next.
  const [askedAbout, setAskedAbout] = useState<ImportJob | null>(null)

  const failed = job.phase === 'error'
  const label = jobLabel(job)
  // A failed job is treated as having no meeting, which takes away both the pointer cursor and the
  // click on the card.
  const meetingId = failed ? null : job.meetingId

  // The cross has three meanings. A failed job has nothing left to cancel and is dismissed; a sole
  // copy raises the question; other jobs are cancelled straight away.
  function putAway() {
    if (failed) dismissImportJob()
    else if (holdsOnlyCopy(job)) setAskedAbout(job)
    else cancelImportJob()
  }

  return (
    <>
      <FloatingCard
        role="group"
        aria-label={failed ? label : t('ariaLabel', { label, pct })}
        style={meetingId ? { cursor: 'pointer' } : undefined}
        onClick={meetingId ? () => openMeeting(meetingId) : undefined}
      >
        <ProgressCard
          className={failed ? 'wraps' : undefined}
          label={jobText(job)}
          progress={pct}
          error={failed}
          queuedCount={queued.length}
          queuedLabel={t('queuedLabel', { count: queued.length, titles: queued.join(', ') })}
          action={{
            icon: 'x',
            label: t(failed ? 'dismiss' : cancelLabelOf(job)),
            title: t(failed ? 'dismiss' : 'cancelTitle'),
            onClick: putAway,
          }}
        />
      </FloatingCard>
      {askedAbout === job && <CancelQuestion onClose={() => setAskedAbout(null)} />}
    </>
  )
}

/**
 * It is not told which job it is about, and cancelImportJob takes no argument here. JobCard must
 * therefore mount it only while the job that was asked about is the one on show.
 */
function CancelQuestion({ onClose }: { onClose: () => void }) {
  const t = useTexts()
  const { cancelImportJob } = useAppActions()

  // Closes the question before cancelling, so the local state is already cleared when the job
  // changes. Refusing runs onClose alone and leaves the job running.
  function discard() {
    onClose()
    cancelImportJob()
  }

  return (
    <QuestionDialog
      icon="alert"
      danger
      title={t('confirmCancelTitle')}
      sub={t('confirmCancelBody')}
      cancelLabel={t('confirmCancelDeny')}
      confirmLabel={t('confirmCancelConfirm')}
      uneven
      onCancel={onClose}
      onConfirm={discard}
    />
  )
}
