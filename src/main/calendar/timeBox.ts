class TimeBoxError extends Error {
  override name = 'TimeBoxError'
  override message = 'timeout'
}

/** Stops waiting for `work` after `ms`. The work is not cancelled; its late outcome is dropped. */
export async function withTimeout<T>(ms: number, work: () => T | Promise<T>): Promise<T> {
  const expired = Promise.withResolvers<never>()
  const timer = setTimeout(() => expired.reject(new TimeBoxError()), ms)
  try {
    return await Promise.race([work(), expired.promise])
  } finally {
    clearTimeout(timer)
  }
}
