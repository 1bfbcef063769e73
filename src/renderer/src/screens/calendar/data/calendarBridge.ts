import type { NativeCalendar } from '../../../../../shared/api/index.ts'

/** Call it inside asynchronous code, so that the web demo's missing bridge arrives as a rejection. */
export function calendarBridge(): NativeCalendar {
  if (!window.keloCalendar) throw new Error('Kelo: calendar bridge unavailable')
  return window.keloCalendar
}
