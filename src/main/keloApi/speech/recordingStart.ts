import { DAY_MS } from '../../../shared/time.ts'

const START_CLOCK_SKEW_MS = 5000
const START_MAX_AGE_MS = DAY_MS

/**
 * When a recording began: the page's word for it if that is plausible, or else counted back from
 * the stop, which misses the pauses.
 */
export function resolveRecordingStartMs(
  startedAtMs: number | undefined,
  stopMs: number,
  elapsedSec: number,
): number {
  const isPlausible =
    startedAtMs !== undefined &&
    startedAtMs <= stopMs + START_CLOCK_SKEW_MS &&
    startedAtMs >= stopMs - START_MAX_AGE_MS
  return isPlausible ? startedAtMs : stopMs - elapsedSec * 1000
}
