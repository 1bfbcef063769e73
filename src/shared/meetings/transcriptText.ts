import type { Segment } from '@kelo/shared-types'

export type TranscriptLine = Pick<Segment, 'tc' | 'speakerId' | 'text'>

/** The transcript as it is copied and shared: "[00:01] Name: text", one turn a line. */
export function formatTranscriptWithSpeakers(
  segments: readonly TranscriptLine[],
  speakerName: (speakerId: string) => string,
): string {
  return segments
    .map(({ tc, speakerId, text }) => `[${tc}] ${speakerName(speakerId)}: ${text}`)
    .join('\n')
}
