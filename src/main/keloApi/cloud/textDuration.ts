const AVERAGE_SPEAKING_RATE_WORDS_PER_MIN = 150
const AVERAGE_SPEAKING_RATE_CHARS_PER_MIN = 1200

/** How long a note would take to say. Characters count too, for scripts without spaces. */
export function estimateNoteDurationSec(text: string): number {
  const trimmed = text.trim()
  const words = trimmed.match(/\S+/g)?.length ?? 0
  return Math.round(
    Math.max(
      (words * 60) / AVERAGE_SPEAKING_RATE_WORDS_PER_MIN,
      (trimmed.length * 60) / AVERAGE_SPEAKING_RATE_CHARS_PER_MIN,
    ),
  )
}
