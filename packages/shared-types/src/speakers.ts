import type { ListedMeeting, Speaker } from './meeting.ts'

type Cast = Pick<ListedMeeting, 'kind' | 'speakers' | 'segments'>

/** The speakers who own a segment. A document, or a meeting without segments, hides nobody. */
export function usedSpeakers({ kind, speakers, segments }: Cast): Speaker[] {
  if (kind === 'note' || !segments?.length) return speakers
  const owners = new Set(segments.map((segment) => segment.speakerId))
  return speakers.filter((speaker) => owners.has(speaker.id))
}

/**
 * The participants without the hidden speakers, whom a list that comes without transcripts leaves out
 * by itself. An id that names no speaker stays.
 */
export function usedParticipantIds(
  meeting: Cast & Pick<ListedMeeting, 'participantIds'>,
): string[] {
  const hidden = new Set(meeting.speakers.map((speaker) => speaker.id))
  for (const speaker of usedSpeakers(meeting)) hidden.delete(speaker.id)
  return meeting.participantIds.filter((id) => !hidden.has(id))
}
