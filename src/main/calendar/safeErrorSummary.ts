/** All that calendar code may log of a failure: its message can quote a link or a password. */
export function safeErrorSummary(error: unknown): string {
  const hasReason = typeof error === 'object' && error !== null && 'reason' in error
  if (hasReason && typeof error.reason === 'string') return error.reason
  return error instanceof Error ? error.name : 'unknown'
}
