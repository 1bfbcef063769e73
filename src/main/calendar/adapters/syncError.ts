/*
 * Reduces what goes wrong with a calendar source to one reason. `toSyncError` takes thrown errors,
 * `statusToError` takes HTTP statuses, and both end in a `CalendarSyncError`.
 */
import { SafeHttpError } from '../net/safeHttpError.ts'

export type CalendarSyncErrorReason =
  | 'auth'
  | 'not_found'
  | 'unreachable'
  | 'blocked'
  | 'redirect_blocked'
  | 'too_large'
  | 'not_calendar'
  | 'protocol'

/** Holds a reason and nothing else, so that no address or password can leave through it. */
export class CalendarSyncError extends Error {
  override readonly name = 'CalendarSyncError'
  readonly reason: CalendarSyncErrorReason

  constructor(reason: CalendarSyncErrorReason) {
    super(reason)
    this.reason = reason
  }
}

export function toSyncError(error: unknown): CalendarSyncError {
  // Keeps the reason of an error that was converted before.
  if (error instanceof CalendarSyncError) return error
  const reason = error instanceof SafeHttpError ? error.reason : undefined
  // Other reasons, and errors of any other kind, become `unreachable`. The original error is not
  // attached, since its text could hold an address.
  const isKept = reason === 'blocked' || reason === 'redirect_blocked' || reason === 'too_large'
  return new CalendarSyncError(isKept ? reason : 'unreachable')
}

const isSuccess = (status: number) => status >= 200 && status < 300
export const isRefusal = (status: number) => status === 401 || status === 403
export const isMissing = (status: number) => status === 404 || status === 410

/**
 * For example, 204 gives undefined, 410 `not_found`, and both 304 and 500 `unreachable`.
 */
export function statusToError(status: number): CalendarSyncError | undefined {
  if (isSuccess(status)) return undefined
  if (isRefusal(status)) return new CalendarSyncError('auth')
  return new CalendarSyncError(isMissing(status) ? 'not_found' : 'unreachable')
}
