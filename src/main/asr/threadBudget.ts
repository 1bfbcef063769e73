export const ASR_NUM_THREADS = 4

/** Both workers run at once after a recording, so diarization gets what recognition leaves. */
export function diarThreadsFor(cores: number): number {
  return Math.max(2, Math.min(6, cores - ASR_NUM_THREADS))
}
