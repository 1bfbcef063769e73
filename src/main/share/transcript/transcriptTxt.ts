import type { Meeting } from '@kelo/shared-types'

/** The transcript as a text file, each turn under its speaker's name. Empty without segments. */
export function buildTranscriptTxt(
  { segments, speakers }: Pick<Meeting, 'segments' | 'speakers'>,
  header: string,
  unknownSpeaker: string,
): string {
  if (segments.length === 0) return ''
  const names = new Map(speakers.map(({ id, name }) => [id, name.trim()]))
  const lines = [header, '']

  for (const [index, { speakerId, tc, text }] of segments.entries()) {
    const opensTurn = segments[index - 1]?.speakerId !== speakerId
    if (opensTurn) lines.push('', `${names.get(speakerId) || unknownSpeaker}:`)
    lines.push(`[${tc}] ${text}`)
  }
  return `${lines.join('\n')}\n`
}
