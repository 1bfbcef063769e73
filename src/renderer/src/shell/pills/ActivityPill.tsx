import { usePlaybackSession } from '../../lib/playback/playback.ts'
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
  if (playingId === null || isCapturing(recording.phase)) return null
  const playerShows =
    route === 'meeting' && selectedMeetingId === playingId && meetingTab === 'audio'
  return playerShows ? null : 'playback'
}

interface ActivityPillProps {
  /** Called before the pill leads to another screen. */
  onNavigate?: () => void
}

export function ActivityPill({ onNavigate }: ActivityPillProps) {
  const { go, openMeeting, setMeetingTab } = useAppActions()
  const playingId = usePlaybackSession((session) => session.meetingId)
  const pill = useAppState((state) => pillOf(state, playingId))

  function openRecording(): void {
    onNavigate?.()
    go('recording')
  }

  function openPlayer(meetingId: string): void {
    onNavigate?.()
    openMeeting(meetingId)
    setMeetingTab('audio')
  }

  if (pill === 'recording') return <RecordingPillBody onClick={openRecording} />
  if (pill === null || playingId === null) return null
  return <PlaybackPillBody meetingId={playingId} onOpen={() => openPlayer(playingId)} />
}
