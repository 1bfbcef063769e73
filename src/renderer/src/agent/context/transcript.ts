import { FRAGMENT_BLOCK_JOIN, type Meeting, usedSpeakers } from '@kelo/shared-types'
import { AGENT_CONTEXT_MAX_CHARS } from '@kelo/validation'
import { createBlockList, formatBlock, spokenBy, TRUNCATION_MARKER, truncate } from './blocks.ts'
import type { FullText } from './scope.ts'

const UNKNOWN_SPEAKER = 'Participant'

/** A meeting that travels whole with a question. */
export interface AttachedMeeting {
  id: string
  name: string
  date: string
  content: string
}

export function fullTextOf(meeting: Meeting): FullText {
  const { segments, title, date } = meeting
  return { segments, speakers: usedSpeakers(meeting), title, date }
}

/** The marker may go beyond the budget, which is an estimate, but never beyond the ceiling. */
function cutBlock(block: string, budget: number, ceiling: number): string {
  const keep = Math.min(Math.floor(budget), ceiling - TRUNCATION_MARKER.length)
  return keep < 0 ? '' : truncate(block, keep)
}

/** The transcript from its start, as far as it fits. A first turn that does not fit is cut. */
export function buildFullMeetingContext(
  { segments, speakers, title, date }: FullText,
  budget: number,
  ceiling = Number.POSITIVE_INFINITY,
): string {
  const blocks = createBlockList(budget)
  for (const { speakerId, tc, text } of segments) {
    const speaker = speakers.find(({ id }) => id === speakerId)?.name ?? UNKNOWN_SPEAKER
    const block = formatBlock('Meeting', [title, date, tc], spokenBy(speaker, text))
    if (!blocks.add(block)) return blocks.text() || cutBlock(block, budget, ceiling)
  }
  return blocks.text()
}

export function toAttachment(meeting: Meeting): AttachedMeeting {
  const content = buildFullMeetingContext(fullTextOf(meeting), Number.POSITIVE_INFINITY)
  return { id: meeting.id, name: meeting.title, date: meeting.date, content }
}

/** Attachments carry no number: the numbers belong to the search fragments. */
function formatAttachedFile({ name, date, content }: AttachedMeeting): string {
  return formatBlock('Attachment — Meeting', [name, date], content)
}

export function buildAttachedFilesContext(attached: readonly AttachedMeeting[]): string {
  const text = attached.map(formatAttachedFile).join(FRAGMENT_BLOCK_JOIN)
  if (text.length <= AGENT_CONTEXT_MAX_CHARS) return text
  return truncate(text, AGENT_CONTEXT_MAX_CHARS - TRUNCATION_MARKER.length)
}
