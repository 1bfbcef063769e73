import type { AnalyticsEnvelope } from '@kelo/validation'
import type { AnalyticsSendResult } from '../analytics/analyticsClient.ts'
import { discard, type Transport } from './transport.ts'

const ANALYTICS_REQUEST_TIMEOUT_MS = 15_000

/**
 * Posts one batch with exactly the token it is given. The session is out of reach here on purpose:
 * events must never move to an account that signed in after they were tracked.
 */
export async function postAnalytics(
  transport: Transport,
  body: AnalyticsEnvelope,
  token: string | null,
): Promise<AnalyticsSendResult> {
  try {
    const signal = AbortSignal.timeout(ANALYTICS_REQUEST_TIMEOUT_MS)
    const response = await transport.send('POST', '/analytics/events', { body, token, signal })
    discard(response)
    if (response.ok) return 'ok'
    return isPassing(response.status) ? 'retry' : 'drop'
  } catch {
    // No network or no answer in time; the queue keeps the events.
    return 'retry'
  }
}

function isPassing(status: number): boolean {
  return status === 408 || status === 429 || status >= 500
}
