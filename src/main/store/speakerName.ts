import type { Meeting } from '@kelo/shared-types'

/** A segment may name a speaker that the meeting lacks; the id then stands in for the name. */
export function speakerName(meeting: Pick<Meeting, 'speakers'>, speakerId: string): string {
  return meeting.speakers.find((speaker) => speaker.id === speakerId)?.name ?? speakerId
}
