import { isWhole, type ListedMeeting, type Meeting, type Transcript } from '@kelo/shared-types'
import { compareMeetingsByRecency } from '../../../../shared/meetings/meetingOrder.ts'
import type { ModuleDeps } from '../moduleDeps.ts'

export function findMeeting({ meetings }: { meetings: ListedMeeting[] }, meetingId: string | null) {
  return meetings.find(({ id }) => id === meetingId)
}

export type MeetingList = ReturnType<typeof createMeetingList>

/** Changes the list on screen. A late answer never brings back a meeting that has left it. */
export function createMeetingList({ store }: Pick<ModuleDeps, 'store'>) {
  const without = (meetingId: string) => store.get().meetings.filter(({ id }) => id !== meetingId)

  function change(id: string, transform: (meeting: ListedMeeting) => ListedMeeting): void {
    store.set(({ meetings }) => ({
      meetings: meetings.map((meeting) => (meeting.id === id ? transform(meeting) : meeting)),
    }))
  }

  return {
    /** In its place by date. */
    insertMeeting: (meeting: Meeting) =>
      store.set({ meetings: [meeting, ...without(meeting.id)].sort(compareMeetingsByRecency) }),

    replaceMeeting: (meeting: Meeting) => change(meeting.id, () => meeting),

    /** For an answer that cannot change the notes, and may have been read before they were saved. */
    replaceMeetingKeepNotes: (meeting: Meeting) =>
      change(meeting.id, ({ notes }) => ({ ...meeting, notes })),

    patchMeeting: (id: string, patch: Partial<ListedMeeting>) =>
      change(id, (meeting) => ({ ...meeting, ...patch })),

    /** Every other answer brings the whole meeting. One that has come meanwhile is newer. */
    addTranscript: (id: string, transcript: Transcript) =>
      change(id, (meeting) => (isWhole(meeting) ? meeting : { ...meeting, ...transcript })),

    /** At the head, whatever its date. */
    prependMeeting: (meeting: Meeting) =>
      store.set({ meetings: [meeting, ...without(meeting.id)] }),

    removeMeeting: (id: string) => store.set({ meetings: without(id) }),
  }
}
