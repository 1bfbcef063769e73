import type { Meeting } from '@kelo/shared-types'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'

/** Stores a meeting that is nothing but its audio, or leaves nothing. The WAV stays where it is. */
export async function addAudioOnlyMeeting(
  store: Pick<RealMeetingStore, 'add' | 'attachAudio' | 'deleteMeeting'>,
  meeting: Meeting,
  wavPath: string,
): Promise<void> {
  store.add(meeting, { writeRaw: false })
  try {
    await store.attachAudio(meeting.id, wavPath)
  } catch (error) {
    console.error('Kelo: attachAudio failed for audio-only save', error)
    await store
      .deleteMeeting(meeting.id)
      .catch((failure) => console.error('Kelo: audio-only rollback failed', failure))
    throw error
  }
}
