import type { Meeting } from '@kelo/shared-types'
import type { RealMeetingStore } from '../../services/meetingFolder/realMeetingStore.ts'
import type { KeloApi } from '../../shared/api/index.ts'

/** One module's share of the API. `createKeloApi` does not compile until the shares add up. */
export type Members = Partial<KeloApi>

export function requireMeeting(store: Pick<RealMeetingStore, 'get'>, meetingId: string): Meeting {
  const meeting = store.get(meetingId)
  if (!meeting) throw new Error(`Kelo: meeting not found: ${meetingId}`)
  return meeting
}
