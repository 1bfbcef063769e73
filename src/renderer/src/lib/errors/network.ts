import { messageOf } from './ipcError.ts'

const NETWORK_FAILURE =
  /failed to fetch|fetch failed|network|econnrefused|econnreset|enotfound|eai_again|etimedout|ehostunreach|enetunreach|socket hang up|timed? ?out|aborted/i

/** The service answered, whatever else the message says. */
export function hasHttpStatus(error: unknown): boolean {
  return /HTTP \d/.test(messageOf(error))
}

/** The request never reached the service. */
function isNetworkError(error: unknown): boolean {
  return !hasHttpStatus(error) && NETWORK_FAILURE.test(messageOf(error))
}

export function failureKind(error: unknown): 'offline' | 'failed' {
  return isNetworkError(error) ? 'offline' : 'failed'
}
