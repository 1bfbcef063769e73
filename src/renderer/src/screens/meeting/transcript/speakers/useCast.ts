/*
 * Works out who speaks in a meeting and holds the last failed speaker operation. Live ids only
 * filter the meeting's own speakers, so their order, names and colors still come from the meeting.
 */
import { type ListedMeeting, usedSpeakers } from '@kelo/shared-types'
import { useState } from 'react'

export type SpeakerFailure = 'newSpeakerFailed' | 'mergeFailed'

export type Cast = ReturnType<typeof useCast>

/** Who speaks in a meeting. While the speaker view is open its text decides, saved or not. */
export function useCast(meeting: ListedMeeting) {
  const [liveIds, reportLiveIds] = useState<string[] | null>(null)
  const [failure, setFailure] = useState<SpeakerFailure | null>(null)
  const find = (speakerId: string) => meeting.speakers.find(({ id }) => id === speakerId)

  return {
    shown: liveIds
      ? meeting.speakers.filter(({ id }) => liveIds.includes(id))
      : usedSpeakers(meeting),
    // An id the meeting does not know shows as a dash.
    nameOf: (speakerId: string) => find(speakerId)?.name ?? '-',
    colorOf: (speakerId: string) => find(speakerId)?.color,
    reportLiveIds,
    failure,
    reportFailure: (failed: SpeakerFailure) => setFailure(failed),
    dismissFailure: () => setFailure(null),
  }
}
