import type { Meeting } from '@kelo/shared-types'
import { DEFAULT_PROJECT_NAME } from '../../shared/projects.ts'

export function projectOf(meeting: Pick<Meeting, 'project'>): string {
  return meeting.project ?? DEFAULT_PROJECT_NAME
}

/** A segment may name a speaker that the meeting lacks; the id then stands in for the name. */
export function speakerName(meeting: Pick<Meeting, 'speakers'>, speakerId: string): string {
  return meeting.speakers.find((speaker) => speaker.id === speakerId)?.name ?? speakerId
}
