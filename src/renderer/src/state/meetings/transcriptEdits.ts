import type { Meeting, MeetingNote, Segment } from '@kelo/shared-types'
import { createSerialQueue } from '../../../../shared/serialQueue.ts'
import { logAndRethrow } from '../../lib/errors/logFailure.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import type { MeetingList } from './meetingList.ts'

const NOTES_NOT_STORED = 'Kelo: notes_not_stored'

interface TranscriptEditsDeps extends Pick<ModuleDeps, 'kelo' | 'track'> {
  list: Pick<MeetingList, 'replaceMeeting'>
}

/**
 * Changes to a meeting's transcript, speakers and notes. Each is sent once the one before it has
 * been answered and shown, so that a late answer never overwrites a newer change.
 */
export function createTranscriptEdits({ kelo, track, list }: TranscriptEditsDeps) {
  const meetingOpQueues = createSerialQueue()

  function runMeetingOp<T>(meetingId: string, label: string, op: () => Promise<T>): Promise<T> {
    return meetingOpQueues.run(meetingId, op).catch(logAndRethrow(label))
  }

  /** Resolves with whether the edit was made. */
  function edit(
    meetingId: string,
    label: string,
    send: () => Promise<Meeting>,
    onApplied?: () => void,
  ): Promise<boolean> {
    return runMeetingOp(meetingId, label, async () => {
      list.replaceMeeting(await send())
      onApplied?.()
      return true
    }).catch(() => false)
  }

  const actions = {
    renameSpeaker: (meetingId: string, speakerId: string, name: string) =>
      edit(
        meetingId,
        'renameSpeaker',
        () => kelo.renameSpeaker({ meetingId, speakerId, name }),
        () => track('speaker_renamed'),
      ),

    /** All saves of one edit count once. */
    saveTranscript: (meetingId: string, segments: Segment[], isFurther = false) =>
      edit(
        meetingId,
        'saveTranscript',
        () => kelo.saveTranscript({ meetingId, segments }),
        () => isFurther || track('transcript_edited'),
      ),

    editSegment: (meetingId: string, segmentId: string, text: string) =>
      edit(meetingId, 'editSegment', () => kelo.editSegment({ meetingId, segmentId, text })),

    mergeSpeakers: (meetingId: string, fromId: string, intoId: string) =>
      edit(meetingId, 'mergeSpeakers', () => kelo.mergeSpeakers({ meetingId, fromId, intoId })),

    /** Null when it was refused. */
    createSpeaker: (meetingId: string) =>
      runMeetingOp(meetingId, 'createSpeaker', async () => {
        const response = await kelo.createSpeaker({ meetingId })
        list.replaceMeeting(response.meeting)
        return response
      }).catch(() => null),

    /** Rejects on failure. A function is asked for the notes when their turn comes. */
    saveNotes: (meetingId: string, notes: MeetingNote[] | (() => MeetingNote[])) =>
      runMeetingOp(meetingId, 'saveNotes', async () => {
        const sent = typeof notes === 'function' ? notes() : notes
        const meeting = await kelo.saveNotes({ meetingId, notes: sent })
        list.replaceMeeting(meeting)
        const stored = new Set(meeting.notes.map(({ id }) => id))
        if (!sent.every(({ id }) => stored.has(id))) throw new Error(NOTES_NOT_STORED)
      }),
  }

  return { actions }
}
