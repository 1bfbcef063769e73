/*
 * Answers the speaker operations of the API from the meeting store. A rename goes straight to the
 * store, while creating and merging look the meeting up first, so that an unknown id fails with an
 * error that names it.
 */
import { usedSpeakers } from '@kelo/shared-types'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { type Members, requireMeeting } from '../members.ts'

interface SpeakerDeps {
  store: Pick<RealMeetingStore, 'get' | 'renameSpeaker' | 'createSpeaker' | 'mergeSpeakers'>
}

export function speakerMembers({ store }: SpeakerDeps) {
  return {
    renameSpeaker: async ({ meetingId, speakerId, name }) =>
      store.renameSpeaker(meetingId, speakerId, name),

    async createSpeaker({ meetingId }) {
      requireMeeting(store, meetingId)
      const { meeting, speaker } = store.createSpeaker(meetingId)
      return { meeting, speaker, speakerId: speaker.id }
    },

    // The store ignores a merge that makes no sense, and the user must not take that for success.
    async mergeSpeakers({ meetingId, fromId, intoId }) {
      // Both ids have to be among what `usedSpeakers` returns for this very meeting; one that is
      // absent is enough to refuse the merge.
      const visibleIds = usedSpeakers(requireMeeting(store, meetingId)).map(({ id }) => id)
      if (fromId === intoId) throw new Error('Kelo: cannot merge a speaker into itself')
      if (!visibleIds.includes(fromId) || !visibleIds.includes(intoId)) {
        throw new Error(`Kelo: speaker does not belong to meeting ${meetingId}`)
      }
      return store.mergeSpeakers(meetingId, fromId, intoId)
    },
  } satisfies Members
}
