import type { Segment } from '@kelo/shared-types'
import { parseTc } from '@kelo/ui'

/**
 * The segment in which a second falls: the last to start at or before it, else the first that has a
 * readable timecode. Stored timecodes need be neither well formed nor in order.
 */
export function findNearestSegmentId(
  segments: readonly Pick<Segment, 'id' | 'tc'>[],
  targetSeconds: number,
): string | null {
  let nearest: string | null = null
  let nearestStart = 0
  for (const { id, tc } of segments) {
    const start = parseTc(tc)
    if (start === null) continue
    nearest ??= id
    if (start <= targetSeconds && start >= nearestStart) [nearest, nearestStart] = [id, start]
  }
  return nearest
}
