/*
 * Shows the time of a note in one of three forms: a placeholder when there is none, plain text
 * when there is no audio to play, and otherwise a button that seeks the audio to that second.
 */
import { formatNoteTc } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { tip } from '../../../components/tooltip/tip.ts'
import { useAppActions } from '../../../state/useApp.ts'

interface NoteTimeProps {
  atSec: number | undefined
  playable: boolean
}

/** The moment at which a note was taken; with audio, the way to listen from there. */
export function NoteTime({ atSec, playable }: NoteTimeProps) {
  const { t } = useTranslation('notes')
  const { track, seekMeetingAudio } = useAppActions()

  // Compared with undefined and not by truthiness, because 0 is a real moment, the very start.
  if (atSec === undefined) {
    return (
      <span className="meeting-note-time mono untimed" {...tip(t('noTimestamp'))}>
        <span aria-hidden>--:--</span>
        <span className="sr-only">{t('noTimestamp')}</span>
      </span>
    )
  }

  const time = formatNoteTc(atSec)
  // The bare digits are hidden from screen readers, which get a whole phrase instead; the button
  // below does the same by its label.
  if (!playable) {
    return (
      <span className="meeting-note-time mono">
        <span aria-hidden>{time}</span>
        <span className="sr-only">{t('timeAria', { time })}</span>
      </span>
    )
  }

  return (
    <button
      type="button"
      className="meeting-note-time mono"
      aria-label={t('timeAria', { time })}
      {...tip(t('listenFrom', { time }))}
      onClick={() => {
        track('note_time_played')
        seekMeetingAudio(atSec)
      }}
    >
      {time}
    </button>
  )
}
