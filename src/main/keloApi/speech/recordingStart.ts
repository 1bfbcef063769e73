const START_CLOCK_SKEW_MS = 5000

/**
 * When a recording began: the page's word for it if that is plausible, or else counted back from
 * the stop, which misses the pauses. Between the two may lie days of sleep.
 */
export function resolveRecordingStartMs(
  startedAtMs: number | undefined,
  stopMs: number,
  elapsedSec: number,
): number {
  const isPlausible =
    startedAtMs !== undefined && startedAtMs >= 0 && startedAtMs <= stopMs + START_CLOCK_SKEW_MS
  return isPlausible ? startedAtMs : stopMs - elapsedSec * 1000
}
