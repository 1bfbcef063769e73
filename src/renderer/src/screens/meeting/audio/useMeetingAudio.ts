import { useEffect, useState } from 'react'
import { playback } from '../../../playback/playback.ts'
import { useAppActions } from '../../../state/useApp.ts'

/** "unknown" follows a check that failed: nothing can be played, yet the file may well be there. */
type AudioStatus = 'checking' | 'present' | 'missing' | 'unknown'

export type MeetingAudio = ReturnType<typeof useMeetingAudio>

/** Audio is given the benefit of the doubt while it is looked for. */
export const isPlayable = (status: AudioStatus) => status === 'present' || status === 'checking'

/** Looks for a meeting's audio once a visit, so that all tabs agree on whether there is any. */
export function useMeetingAudio(meetingId: string) {
  const { hasMeetingAudio, meetingAudioDuration } = useAppActions()
  const [status, setStatus] = useState<AudioStatus>('checking')
  const [storedSeconds, setStoredSeconds] = useState(0)

  useEffect(() => {
    playback.clearFailed(meetingId)
    hasMeetingAudio(meetingId).then(
      (exists) => setStatus(exists ? 'present' : 'missing'),
      () => setStatus('unknown'),
    )
    meetingAudioDuration(meetingId).then(
      (seconds) => setStoredSeconds(seconds ?? 0),
      // The track tells its own length once it is loaded.
      () => {},
    )
  }, [meetingId, hasMeetingAudio, meetingAudioDuration])

  return { status, storedSeconds, markDeleted: () => setStatus('missing') }
}
