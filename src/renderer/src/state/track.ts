import type { AnalyticsEventName, AnalyticsTrackArgs } from '@kelo/validation'
import { kelo } from '../kelo.ts'

export type Track = typeof track

/** Reports a usage event. Whether it is ever sent is for the main process to decide. */
export function track<Name extends AnalyticsEventName>(
  name: Name,
  ...params: AnalyticsTrackArgs<Name>
): void {
  // Statistics must never get in the user's way.
  kelo.trackEvent(name, ...params).catch(() => {})
}
