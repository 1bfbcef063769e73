/*
 * Shows a small pill for a recording or a playing meeting whose own screen is not in view. The
 * playback session supplies the meeting id and the store supplies the recording and the route;
 * pillOf combines them into one choice, and the pill's click leads back to the right screen.
 */
import { usePlaybackSession } from '../../playback/playback.ts'
import type { State } from '../../state/appStore.ts'
import { isCapturing } from '../../state/recordingState.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { PlaybackPillBody } from './PlaybackPillBody.tsx'
import { RecordingPillBody } from './RecordingPillBody.tsx'
import './pills.css'

/** A pill stands for something that goes on out of sight. A recording comes first. */
function pillOf(state: State, playingId: string | null): 'recording' | 'playback' | null {
  const { recording, route, selectedMeetingId, meetingTab } = state
  const recordingAway = recording.phase === 'recording' && route !== 'recording'
  if (recordingAway) return 'recording'
  // A paused recording ends here as well: it has no pill, and still keeps the playback pill away.
  if (playingId === null || isCapturing(recording.phase)) return null
  // All three must match. The summary tab of the same meeting, or the audio tab of another one,
  // still needs the pill.
  const playerShows =
    route === 'meeting' && selectedMeetingId === playingId && meetingTab === 'audio'
  return playerShows ? null : 'playback'
}

export function ActivityPill() {
  const { go, openMeeting, setMeetingTab } = useAppActions()
  const playingId = usePlaybackSession((session) => session.meetingId)
  const pill = useAppState((state) => pillOf(state, playingId))

  // Both steps are needed, since the pill gives way only to the audio tab of this meeting.
  function openPlayer(meetingId: string): void {
    openMeeting(meetingId)
    setMeetingTab('audio')
  }

  if (pill === 'recording') return <RecordingPillBody onClick={() => go('recording')} />
  if (pill === null || playingId === null) return null
  return <PlaybackPillBody meetingId={playingId} onOpen={() => openPlayer(playingId)} />
}
