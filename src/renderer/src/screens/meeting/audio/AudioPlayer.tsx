/*
 * Shows the play button, the scrubber and the file actions for one meeting's audio. The sound
 * itself belongs to the shared playback session, which may be on another meeting, so the controls
 * first compare the session's meeting with their own. A pending seek from the application state is
 * carried out here while the card is active, and then cleared.
 */
import { Icon } from '@kelo/ui'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { DEMO_MEETING_ID } from '../../../../../shared/demo/demoMeeting.ts'
import { tipReason } from '../../../components/tooltip/tip.ts'
import { once } from '../../../lib/browser/doubleClick.ts'
import { playback, usePlaybackSession } from '../../../playback/playback.ts'
import { captureBlocks } from '../../../playback/session.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { Sheet } from '../Sheet.tsx'
import { AudioActions } from './AudioActions.tsx'
import { Scrubber } from './Scrubber.tsx'
import { isPlayable, type MeetingAudio } from './useMeetingAudio.ts'
import './audio.css'

interface AudioPlayerProps {
  meetingId: string
  audio: MeetingAudio
  /** The card is on screen, and so takes a pending seek. */
  active: boolean
  /** False while the audio is all that the meeting has. */
  canDeleteAudio: boolean
}

/** Goes to a pending position once, and clears it whether or not it can be reached. */
function usePendingSeek({ meetingId, audio, active }: AudioPlayerProps) {
  // An inactive card reads null and so leaves the pending seek alone for whoever else takes it.
  const seekToSeconds = useAppState((s) => (active ? s.pendingSeekSeconds : null))
  const autoplayOnSeek = useAppState((s) => s.pendingSeekPlay)
  const { clearPendingSeek } = useAppActions()
  const playable = isPlayable(audio.status)
  // Only a seek that also starts the sound waits for the file check. The effect runs again once
  // the status changes.
  const waitsForCheck = autoplayOnSeek && audio.status === 'checking'

  useEffect(() => {
    // Compared with null because 0 is a real position, the very beginning.
    if (seekToSeconds === null || waitsForCheck) return
    if (!playable) return clearPendingSeek()
    if (autoplayOnSeek) playback.play(meetingId)
    const detach = playback.seekWhenReady(meetingId, seekToSeconds, clearPendingSeek)
    // Leaving the tab or the meeting drops a seek that is still waiting, so it cannot move the
    // sound later or be picked up on the next visit.
    return () => {
      detach()
      clearPendingSeek()
    }
  }, [meetingId, seekToSeconds, autoplayOnSeek, playable, waitsForCheck, clearPendingSeek])
}

/** A view of the application's one player: taking it off the screen never stops the sound. */
export function AudioPlayer(props: AudioPlayerProps) {
  const { meetingId, audio, canDeleteAudio } = props
  const { t } = useTranslation('audioPlayer')
  const session = usePlaybackSession((whole) => whole)
  usePendingSeek(props)

  // A failed playback counts only for the meeting it happened to. The hooks stand above this
  // return because React needs them to run in the same order on every render.
  if (!isPlayable(audio.status) || session.failedId === meetingId) {
    return (
      <Sheet caption={t('eyebrow')}>
        <p className="muted">{t('unavailable')}</p>
      </Sheet>
    )
  }

  const ready = audio.status === 'present'
  // While the session is on another meeting, this card shows Play and its scrubber is disabled.
  // Pressing Play brings the session here.
  const current = session.meetingId === meetingId
  const playing = current && session.status === 'playing'
  const blocked = captureBlocks(session, meetingId)

  // The session's duration is preferred over the stored one: with 92 in the session and 90 stored,
  // the current meeting shows 92. It shows 90 while the session's duration is null or belongs to
  // another meeting.
  return (
    <Sheet
      caption={t('eyebrow')}
      actions={<AudioActions meetingId={meetingId} audio={audio} canDelete={canDeleteAudio} />}
    >
      <div className="player">
        <button
          type="button"
          className="btn primary player-toggle"
          disabled={!ready || blocked}
          aria-label={t(playing ? 'pauseAriaLabel' : 'playAriaLabel')}
          {...tipReason(blocked ? t('recordingBlocked') : null)}
          data-coach={meetingId === DEMO_MEETING_ID ? 'demo-play' : undefined}
          onClick={once(() => (playing ? playback.pause() : playback.play(meetingId)))}
        >
          <Icon name={playing ? 'pause' : 'play'} size={20} />
        </button>
        <Scrubber
          meetingId={meetingId}
          current={current}
          disabled={!ready || !current}
          total={(current ? session.duration : null) ?? audio.storedSeconds}
        />
      </div>
    </Sheet>
  )
}
