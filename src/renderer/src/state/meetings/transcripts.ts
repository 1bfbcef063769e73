import { isWhole, type ListedMeeting, type Meeting } from '@kelo/shared-types'
import { createSerialQueue } from '../../../../shared/serialQueue.ts'
import { logAndRethrow } from '../../lib/errors/logFailure.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { findMeeting, type MeetingList } from './meetingList.ts'

interface TranscriptsDeps extends Pick<ModuleDeps, 'store' | 'kelo'> {
  list: Pick<MeetingList, 'addTranscript'>
}

/** The list comes without transcripts. Each is asked for when it is first needed, and then stays. */
export function createTranscripts({ store, kelo, list }: TranscriptsDeps) {
  const loads = createSerialQueue()

  async function load(id: string): Promise<Meeting> {
    const listed = findMeeting(store.get(), id)
    if (listed && !isWhole(listed)) list.addTranscript(id, await kelo.getTranscript(id))
    const meeting = findMeeting(store.get(), id)
    if (!meeting || !isWhole(meeting)) throw new Error(`Kelo: no transcript of ${id}`)
    return meeting
  }

  return {
    actions: {
      /** The meeting as given, or as it stands once its transcript has come. May be tried again. */
      withTranscript: async (meeting: ListedMeeting): Promise<Meeting> =>
        isWhole(meeting)
          ? meeting
          : loads.run(meeting.id, () => load(meeting.id)).catch(logAndRethrow('getTranscript')),
    },
  }
}
