import { cutText, MAX_PARTICIPANTS, MEETING_TITLE_MAX } from '@kelo/validation'

/** The lower bound wins where the two cross. */
export function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(value, max))
}

/** The nearest whole number within the bounds; the lower one for what is not a number. */
export function clampWhole(value: number, min: number, max: number): number {
  return clamp(Math.round(value) || 0, min, max)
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
