/*
 * Derives the badges and the line of facts on a library card from the meeting alone. Both
 * components treat a document apart from a recording: it gets no badge for unfinished work, and
 * its facts are just a date.
 */
import { type ListedMeeting, usedParticipantIds } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { dateLabelOf } from '../../lib/meetings/dateLabel.ts'
import { isDocument, isTranscribed } from '../../lib/meetings/meetingFacts.ts'

/** The first thing that a recording still lacks. A document lacks nothing. */
function unfinishedWork(meeting: ListedMeeting) {
  // The order matters: a recording without a transcript says so even while its diarization status
  // is "running", because the missing text is checked first. A status other than "none" or
  // "running" gives no badge.
  const { diarizationStatus } = meeting
  if (isDocument(meeting)) return null
  if (!isTranscribed(meeting)) return 'notTranscribed'
  if (diarizationStatus === 'none') return 'noSpeakers'
  return diarizationStatus === 'running' ? 'diarizing' : null
}

export function StatusBadges({ meeting }: { meeting: ListedMeeting }) {
  const { t } = useTranslation('library')
  const unfinished = unfinishedWork(meeting)

  return (
    <div className="meeting-card-badges">
      {unfinished && (
        <span className="badge">
          {unfinished === 'diarizing' && <span className="spinner" />}
          {t(`card.${unfinished}`)}
        </span>
      )}
      {meeting.summaryGenerated && (
        <span className="badge brass">
          <Icon name="sparkle" size={11} />
          {t('card.summaryBadge')}
        </span>
      )}
    </div>
  )
}

export function CardMeta({ meeting }: { meeting: ListedMeeting }) {
  const { t, i18n } = useTranslation('library')
  const { time, durationMin: min, diarizationStatus } = meeting
  const date = dateLabelOf(meeting, i18n.language)

  function facts(): string[] {
    // Participants are counted only once diarization is "done"; until then the line ends with the
    // duration.
    if (isDocument(meeting)) return [t('card.noteMeta', { date })]
    const when = t('card.meta', { date, time, min })
    if (diarizationStatus !== 'done') return [when]
    return [when, t('card.participants', { count: usedParticipantIds(meeting).length })]
  }

  return <p className="meeting-card-meta">{facts().join(' · ')}</p>
}
