/*
 * Renders the playback controls for one meeting: pause or resume, a title with the clock that
 * opens it, and stop. Status, duration and position come from the shared playback session, while
 * the title is looked up in the app state by meetingId. The three buttons share one path, press,
 * which records the action for analytics and then runs its entry in effects.
 */
import { Icon } from '@kelo/ui'
import type { AnalyticsEventParams } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { tipLabel } from '../../components/tooltip/tip.ts'
import { once } from '../../lib/browser/doubleClick.ts'
import { formatPosition } from '../../lib/formatClock.ts'
import { playback, usePlaybackSecond, usePlaybackSession } from '../../playback/playback.ts'
import { findMeeting } from '../../state/meetings/meetingList.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'

type PillAction = AnalyticsEventParams['playback_pill_used']['action']

interface PlaybackPillBodyProps {
  meetingId: string
  onOpen: () => void
}

export function PlaybackPillBody({ meetingId, onOpen }: PlaybackPillBodyProps) {
  const { t } = useTranslation('audioPlayer')
  const { track } = useAppActions()
  // With || an empty title gets the fallback too, as does a meeting that is not found.
  const title =
    useAppState((state) => findMeeting(state, meetingId)?.title) || t('playbackPill.untitled')
  const isPlaying = usePlaybackSession((session) => session.status === 'playing')
  const duration = usePlaybackSession((session) => session.duration)
  const position = usePlaybackSecond()

  // Keyed by the analytics type, so an action added there fails the type check until it has an
  // effect here.
  const effects: Record<PillAction, () => void> = {
    pause: playback.pause,
    resume: playback.play,
    open: onOpen,
    stop: () => playback.stop({ user: true }),
  }
  const press = (action: PillAction) => () => {
    track('playback_pill_used', { action })
    effects[action]()
  }
  // Both the action and the end of the label's key. A status other than playing, not just a paused
  // one, offers resume.
  const toggle = isPlaying ? 'pause' : 'resume'

  return (
    <div className="floating playback">
      <button
        type="button"
        className="icon-btn"
        {...tipLabel(t(`playbackPill.${toggle}`))}
        onClick={once(press(toggle))}
      >
        <Icon name={isPlaying ? 'pause' : 'play'} size={14} />
      </button>
      <button
        type="button"
        className="playback-open"
        aria-label={t('playbackPill.open', { title })}
        onClick={press('open')}
      >
        <span className="playback-title ellipsis">{title}</span>
        <span className="playback-time">
          {` · ${formatPosition(position)} / ${duration ? formatPosition(duration) : '--:--'}`}
        </span>
      </button>
      <button
        type="button"
        className="icon-btn"
        {...tipLabel(t('playbackPill.stop'))}
        onClick={press('stop')}
      >
        <Icon name="x" size={14} />
      </button>
    </div>
  )
}
