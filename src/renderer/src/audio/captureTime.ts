declare global {
  interface MediaStreamTrack {
    /** Chromium counts here how much sound, in milliseconds, the device has delivered. */
    readonly stats?: { deliveredFramesDuration: number }
  }
}

/** The clock is read more often than this, except by a throttled page, and across a sleep. */
const LONG_MS = 2000

export const deliveredMs = ({ stats }: MediaStreamTrack) => stats?.deliveredFramesDuration ?? 0

/**
 * The milliseconds that these tracks have been recording, whether or not anybody speaks. Nothing
 * is recorded in a sleep, so a long time without a reading counts only as far as there is sound.
 */
export function createCaptureTime(tracks: MediaStreamTrack[]): () => number {
  const counted = tracks.filter(({ stats }) => stats)
  let readAt = performance.now()
  let delivered = counted.map(deliveredMs)
  let recordedMs = 0

  return () => {
    const now = performance.now()
    const passed = now - readAt
    const latest = counted.map(deliveredMs)
    const heard = latest.map((total, index) => total - (delivered[index] ?? 0))
    const isPlain = passed < LONG_MS || counted.length === 0
    recordedMs += isPlain ? passed : Math.min(passed, Math.max(...heard))
    readAt = now
    delivered = latest
    return recordedMs
  }
}
