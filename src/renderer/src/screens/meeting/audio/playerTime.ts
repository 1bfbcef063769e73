import { formatNoteTc } from '@kelo/validation'

/** "1:40", or "1:02:05" from one hour on. A second shows only once it has fully passed. */
export function formatPlayerTime(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0
  return formatNoteTc(whole).replace(/^0/, '')
}
