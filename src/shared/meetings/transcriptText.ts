import type { Segment } from '@kelo/shared-types'

export type TranscriptLine = Pick<Segment, 'tc' | 'speakerId' | 'text'>

const ENDS_LINE = /[\n\r\u2028\u2029]$/

/**
 * A document as it came in, apart from edits. Those of earlier versions have lost what lay between
 * their chunks.
 */
export function documentText(segments: readonly Pick<Segment, 'text'>[]): string {
  return segments
    .map(({ text }, index) =>
      index === segments.length - 1 || ENDS_LINE.test(text) ? text : `${text}\n\n`,
    )
    .join('')
}

/** The transcript as it is copied and shared: "[00:01] Name: text", one turn a line. */
export function formatTranscriptWithSpeakers(
  segments: readonly TranscriptLine[],
  speakerName: (speakerId: string) => string,
): string {
  return segments
    .map(({ tc, speakerId, text }) => `[${tc}] ${speakerName(speakerId)}: ${text}`)
    .join('\n')
}
