/*
 * Sends changes of a whole meeting to the main process and puts the answers into the list on
 * screen; a few actions only record locally what the main process has already done. Answers go
 * through `replaceMeeting` or `patchMeeting`, which touch only an entry that is still listed, so
 * one that comes after a deletion changes nothing. Tag changes alone wait in a queue, keyed by
 * meeting. Deletion also reaches playback and the open screen.
 */
import { createSerialQueue } from '../../../../shared/serialQueue.ts'
import { logAndRethrow, logFailure } from '../../lib/errors/logFailure.ts'
import type { PlaybackController } from '../../playback/controller.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { findMeeting, type MeetingList } from './meetingList.ts'

interface MeetingEditsDeps extends Pick<ModuleDeps, 'store' | 'kelo'> {
  list: MeetingList
  playback: Pick<PlaybackController, 'stopIfMeeting'>
}

/** Changes to a meeting as a whole, which do not wait for those of its text. */
export function createMeetingEdits({ store, kelo, list, playback }: MeetingEditsDeps) {
  const { replaceMeeting } = list
  const tagChanges = createSerialQueue()

  // Does nothing when another meeting is selected. Otherwise the selection is cleared, but only
  // the route 'meeting' turns to 'library'; any other route stays.
  function leaveMeeting(meetingId: string): void {
    const { selectedMeetingId, route } = store.get()
    if (selectedMeetingId !== meetingId) return
    store.set({ selectedMeetingId: null, route: route === 'meeting' ? 'library' : route })
  }

  return {
    actions: {
      /** Shows a meeting that some other request has answered with. */
      replaceMeeting,

      renameMeeting: (meetingId: string, title: string): Promise<void> =>
        kelo
          .renameMeeting({ meetingId, title })
          .then(replaceMeeting, logAndRethrow('renameMeeting')),

      setMeetingProject(meetingId: string, project: string): void {
        kelo
          .setMeetingProject({ meetingId, project })
          .then(replaceMeeting, logFailure('setMeetingProject'))
      },

      /** Makes the change once those before it are stored, so that a quick one undoes none. */
      setMeetingTags(
        meetingId: string,
        change: (tags: readonly string[]) => readonly string[],
      ): void {
        async function send() {
          // Read when the turn comes, not when the action is called: adding 'a' and then 'b' to no
          // tags sends ['a'] and then ['a', 'b']. A meeting that was deleted while its change
          // waited is skipped without a request.
          const meeting = findMeeting(store.get(), meetingId)
          if (!meeting) return
          const tags = [...change(meeting.tags)]
          replaceMeeting(await kelo.setMeetingTags({ meetingId, tags }))
        }
        tagChanges.run(meetingId, send).catch(logFailure('setMeetingTags'))
      },

      async deleteMeeting(meetingId: string): Promise<void> {
        // A refusal throws here, before playback, list and route are touched, so the meeting stays
        // open and playing.
        await kelo.deleteMeeting(meetingId).catch(logAndRethrow('deleteMeeting'))
        playback.stopIfMeeting(meetingId)
        store.batch(() => {
          list.removeMeeting(meetingId)
          leaveMeeting(meetingId)
        })
      },

      /** As the main process has noted it. */
      markShared: (meetingId: string, lastSharedCount: number): void =>
        list.patchMeeting(meetingId, { lastSharedAt: new Date().toISOString(), lastSharedCount }),

      async deleteMeetingAudio(meetingId: string): Promise<boolean> {
        const wasDeleted = await kelo.deleteMeetingAudio(meetingId)
        // On false the entry keeps its `hasAudio`. A failed request rejects to the caller and is
        // not logged here.
        if (wasDeleted) list.patchMeeting(meetingId, { hasAudio: false })
        return wasDeleted
      },

      /** The main process has dropped these titles together with their calendar. */
      forgetEventTitles: (connectionId: string) =>
        store.set(({ meetings }) => ({
          meetings: meetings.map((meeting) =>
            meeting.calendarConnectionId === connectionId
              ? { ...meeting, calendarEventTitle: undefined }
              : meeting,
          ),
        })),

      toggleTask(taskId: string): void {
        // The answer replaces the whole task list; a failure is logged and leaves it as it was.
        kelo.toggleTask({ taskId }).then((tasks) => store.set({ tasks }), logFailure('toggleTask'))
      },
    },
  }
}
