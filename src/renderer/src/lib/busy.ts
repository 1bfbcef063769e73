/** Any shorter, and a busy control reads as a flicker. */
const MIN_BUSY_MS = 400

/** Settles as `work` does, but not before `ms` have passed. */
export async function atLeast<T>(work: Promise<T>, ms = MIN_BUSY_MS): Promise<T> {
  await Promise.allSettled([work, new Promise((resolve) => setTimeout(resolve, ms))])
  return work
}
