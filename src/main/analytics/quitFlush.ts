import type { AnalyticsClient } from './analyticsClient.ts'

const QUIT_SEND_BOUND_MS = 1500

interface QuitState {
  guard: 'quit' | 'confirm'
  updateQuitApproved: boolean
  alreadyFlushed: boolean
  hasPending: boolean
}

export function analyticsQuitFlushDecision(state: QuitState): 'flush' | 'proceed' {
  const isOrdinaryQuit = state.guard === 'quit' && !state.updateQuitApproved
  return isOrdinaryQuit && state.hasPending && !state.alreadyFlushed ? 'flush' : 'proceed'
}

/** Starts the last send and does not wait: on macOS a held quit cancels the user's logout. */
export function fireAnalyticsQuitFlush(queue: Pick<AnalyticsClient, 'shutdown'>): void {
  // The process is ending, and nobody is left to act on a failure.
  queue.shutdown(QUIT_SEND_BOUND_MS).catch(() => {})
}
