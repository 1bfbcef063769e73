/*
 * Fills a details card for a recording or a note, or for a snapshot of an event that has vanished.
 * It shows the time, the length worked out from the same interval, the project if there is one,
 * and a single button that opens the item by its id.
 */
import { useTranslation } from 'react-i18next'
import { formatLocale } from '../../../i18n/i18n.ts'
import { useAppActions } from '../../../state/useApp.ts'
import { formatDayAndTimes } from '../formats.ts'
import type { RecordingInterval } from '../week/recordingIntervals.ts'
import { lengthInMinutes } from '../week/time.ts'
import { type CardProps, DetailsCard } from './DetailsCard.tsx'

interface RecordingPopoverProps extends CardProps {
  recording: RecordingInterval
  /** A snapshot stands for a meeting by the title and the time of its vanished event. */
  variant?: 'snapshot'
}

export function RecordingPopover({ recording, variant, anchor, onClose }: RecordingPopoverProps) {
  const { t, i18n } = useTranslation('calendar')
  const { openMeeting } = useAppActions()
  // A snapshot interval brings no project, `notTranscribed` or `glyph`, so the markup has to cope
  // with their absence.
  const { id, title, project, approximate, notTranscribed, glyph } = recording
  // Any glyph but `doc`, a missing one included, gets the recording's label. The snapshot variant
  // ignores this choice and uses the words for a linked item.
  const ownLabel = glyph === 'doc' ? 'recording.openNote' : 'recording.open'

  function open() {
    onClose()
    openMeeting(id)
  }

  return (
    <DetailsCard
      anchor={anchor}
      onClose={onClose}
      title={title}
      when={
        <>
          {formatDayAndTimes(recording, formatLocale(i18n.language))}
          {approximate && <span className="muted"> ({t('recording.approx')})</span>}
        </>
      }
    >
      {notTranscribed && (
        <p>
          <span className="badge">{t('recording.notTranscribed')}</span>
        </p>
      )}
      <dl className="cal-facts">
        <dt>{t('recording.duration')}</dt>
        <dd>{t('detail.duration', { minutes: lengthInMinutes(recording) })}</dd>
        {project && (
          <>
            <dt>{t('recording.project')}</dt>
            <dd>{project}</dd>
          </>
        )}
      </dl>
      <div className="cal-card-footer">
        <button type="button" className="btn primary sm" onClick={open}>
          {t(variant === 'snapshot' ? 'linked.open' : ownLabel)}
        </button>
      </div>
    </DetailsCard>
  )
}
