/*
 * Renders the bar for splitting a transcript by speakers: the reason it can't be done yet, the
 * offer with a participant count, or a queued split that can be cancelled. SplitBar gives them one
 * layout. The count belongs to the caller, which passes it in and receives the changes; pressing
 * the button hands it to diarizeMeeting.
 */
import type { ModelStatus } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { ParticipantStepper } from '../../../components/steppers/ParticipantStepper.tsx'
import type { TextKeyOf } from '../../../i18n/i18n.ts'
import { once } from '../../../lib/browser/doubleClick.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'

/**
 * Covers the model states other than 'ready'. A new state without an entry here makes the lookup
 * in SplitOffer fail to type-check, and satisfies rejects keys that aren't states and values that
 * aren't translation keys.
 */
const WHY_NO_SPLIT = {
  absent: 'modelsNotDownloaded',
  downloading: 'modelsDownloading',
  error: 'modelsDownloadFailed',
} as const satisfies Partial<Record<ModelStatus['state'], TextKeyOf<'meetingDetail'>>>

function SplitBar({ label, children }: { label: string; children?: ReactNode }) {
  return (
    <div className="split-bar">
      <span className="split-bar-label">
        <Icon name="users" size={15} /> {label}
      </span>
      {children}
    </div>
  )
}

interface SplitOfferProps {
  meetingId: string
  /** Null leaves the number of participants to the split. */
  count: number | null
  onCountChange: (count: number | null) => void
}

export function SplitOffer({ meetingId, count, onCountChange }: SplitOfferProps) {
  const { t } = useTranslation('meetingDetail')
  const { diarizeMeeting } = useAppActions()
  const state = useAppState((s) => s.modelStatus.state)

  // Until the models are ready the bar has its label alone, with no stepper or button, so no split
  // can be started from it.
  if (state !== 'ready') return <SplitBar label={t(WHY_NO_SPLIT[state])} />
  // The warning that a split replaces edits is given twice: as visible text and as the button's
  // description for screen readers.
  return (
    <SplitBar label={t('participantsFieldLabel')}>
      <ParticipantStepper
        value={count}
        onChange={onCountChange}
        autoLabel={t('participantsAuto')}
        decrementAriaLabel={t('decreaseParticipants')}
        incrementAriaLabel={t('increaseParticipants')}
        countAriaLabel={t('participantCountLabel')}
      />
      <button
        type="button"
        className="btn sm"
        aria-description={t('splitReplacesEdits')}
        onClick={() => diarizeMeeting(meetingId, count)}
      >
        {t('splitBySpeakers')}
      </button>
      <p className="split-bar-warning">{t('splitReplacesEdits')}</p>
    </SplitBar>
  )
}

/**
 * The count can't be changed at this stage; a queued split is cancelled by its meeting id.
 */
export function QueuedSplit({ meetingId }: { meetingId: string }) {
  const { t } = useTranslation('meetingDetail')
  const { cancelDiarization } = useAppActions()
  return (
    <SplitBar label={t('diarizationQueued')}>
      <button type="button" className="btn sm" onClick={once(() => cancelDiarization(meetingId))}>
        {t('cancelDiarizationLabel')}
      </button>
    </SplitBar>
  )
}
