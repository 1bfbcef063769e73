import { cutText, MAX_PARTICIPANTS, MEETING_TITLE_MAX } from '@kelo/validation'

/** The nearest whole number within the bounds; the lower one for what is not a number. */
export function clampWhole(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, Math.round(value) || 0))
}

/** Automatic (null) is passed around this function, never through it. */
export function clampParticipants(count: number): number {
  return clampWhole(count, 1, MAX_PARTICIPANTS)
}

/** One line that the main process accepts as a title, unless it comes out empty. */
export function clampRecordingTitle(title: string): string {
  const line = title.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').trim()
  return cutText(line, MEETING_TITLE_MAX).trim()
}
