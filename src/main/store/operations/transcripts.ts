/*
 * Changes a meeting's transcript, its speakers and the status fields beside them. Changes that
 * alter spoken text or names go through `rewrite`, which reads the meeting, writes and then
 * rebuilds its search rows. The others call `change` directly, since the search rows do not depend
 * on them. Participants are stored as a JSON list on the meeting, apart from the speaker rows, so
 * methods that alter who speaks have to keep that list in step.
 */
import {
  type DiarizationStatus,
  type Meeting,
  type Segment,
  type Speaker,
  type TranscriptStatus,
  usedParticipantIds,
  usedSpeakers,
} from '@kelo/shared-types'
import { MAX_PARTICIPANTS } from '@kelo/validation'
import { nextSpeaker } from '../../../shared/meetings/nextSpeaker.ts'
import type { Tables } from '../tables/tables.ts'

export function transcriptOperations({ db, meetings, searchRows, transcriptRows, change }: Tables) {
  // SQL cannot bind a column name as a parameter, so it is put into the text. Pass fixed names and
  // no input.
  const updateColumn = (column: string) =>
    db.prepare(`UPDATE meetings SET ${column} = ? WHERE id = ?`)
  const updateParticipantIds = updateColumn('participant_ids')
  const updateParticipantCount = updateColumn('participant_count')
  const updateDuration = updateColumn('duration_min')
  const updateTranscriptStatus = updateColumn('transcript_status')
  const updateDiarizationStatus = updateColumn('diarization_status')
  // A text edited by hand no longer counts as written by AI, so the flag is cleared along with it.
  const updateSegmentText = db.prepare(
    'UPDATE segments SET text = ?, ai = 0 WHERE id = ? AND meeting_id = ?',
  )
  const reassignSegments = db.prepare(
    'UPDATE segments SET speaker_id = ? WHERE speaker_id = ? AND meeting_id = ?',
  )
  const deleteSpeaker = db.prepare('DELETE FROM speakers WHERE id = ? AND meeting_id = ?')

  /** Hands `write` the meeting as it stands, and rebuilds its search rows in the same commit. */
  function rewrite(id: string, write: (before: Meeting) => unknown): Meeting {
    // The search rows are rebuilt after the write, as they are made from what is stored by then.
    return change(id, () => {
      write(meetings.require(id))
      searchRows.reindexTranscript(id)
    })
  }

  function replaceSegmentRows(id: string, segments: Segment[], speakers: Speaker[]): void {
    transcriptRows.setSpeakers(id, speakers)
    transcriptRows.setSegments(id, segments)
    // Here the participants become exactly the given speakers, and earlier ones are not carried
    // over as they are in `saveTranscript`.
    updateParticipantIds.run(JSON.stringify(speakers.map((speaker) => speaker.id)), id)
  }

  return {
    replaceSegments(id: string, segments: Segment[], speakers: Speaker[]): Meeting {
      return rewrite(id, () => replaceSegmentRows(id, segments, speakers))
    },

    completeTranscript(id: string, segments: Segment[], speakers: Speaker[], durationMin: number) {
      return rewrite(id, () => {
        replaceSegmentRows(id, segments, speakers)
        updateDuration.run(durationMin, id)
        updateTranscriptStatus.run('done', id)
      })
    },

    /** A speaker left without segments keeps its row, so that an undo can bring it back. */
    saveTranscript(id: string, segments: Segment[]): Meeting {
      return rewrite(id, (before) => {
        // The new turns are joined with the stored speakers and kind, so that the check and the
        // participants are worked out for the meeting as it will be.
        const saved = { ...before, segments }
        // Throws before the first write, so a refused save leaves the rows as they were.
        checkSpeakers(saved)
        transcriptRows.setSegments(id, segments)
        // The participants of a note do not follow from who speaks in it, so they stay.
        if (saved.kind !== 'note') updateParticipantIds.run(JSON.stringify(participants(saved)), id)
      })
    },

    editSegment(id: string, segmentId: string, text: string): Meeting {
      return rewrite(id, () => updateSegmentText.run(text, segmentId, id))
    },

    /** The new speaker stays hidden until a saved transcript gives it a segment. */
    createSpeaker(id: string): { meeting: Meeting; speaker: Speaker } {
      const speaker = nextSpeaker(meetings.require(id))
      // No search rows are rebuilt, since the speaker has no turn yet.
      return { meeting: change(id, () => transcriptRows.addSpeaker(id, speaker)), speaker }
    },

    renameSpeaker(id: string, speakerId: string, name: string): Meeting {
      return rewrite(id, () => transcriptRows.setSpeakerName(id, speakerId, name))
    },

    /** Changes nothing unless the ids name two different speakers of the meeting. */
    mergeSpeakers(id: string, fromId: string, intoId: string): Meeting {
      const meeting = meetings.require(id)
      const known = new Set(meeting.speakers.map((speaker) => speaker.id))
      if (fromId === intoId || !known.has(fromId) || !known.has(intoId)) return meeting
      return rewrite(id, ({ participantIds }) => {
        // The turns move first, so that none is left pointing at a speaker that is gone.
        reassignSegments.run(intoId, fromId, id)
        deleteSpeaker.run(fromId, id)
        const remaining = participantIds.filter((participant) => participant !== fromId)
        updateParticipantIds.run(JSON.stringify(remaining), id)
      })
    },

    setDiarizationStatus(id: string, status: DiarizationStatus): Meeting {
      return change(id, () => updateDiarizationStatus.run(status, id))
    },

    setTranscriptStatus(id: string, status: TranscriptStatus): Meeting {
      return change(id, () => updateTranscriptStatus.run(status, id))
    },

    setParticipantCount(id: string, count: number | null): Meeting {
      return change(id, () => updateParticipantCount.run(count, id))
    },
  }
}

/**
 * Guards a save against turns of unknown speakers, in notes as well, and against too many who
 * speak. It counts distinct speakers with a turn and not speaker rows, so silent ones kept for an
 * undo take no place. Notes have no such limit.
 */
function checkSpeakers({ id, kind, speakers, segments }: Meeting): void {
  const speaking = new Set(segments.map((segment) => segment.speakerId))
  for (const speakerId of speaking) {
    if (!speakers.some((speaker) => speaker.id === speakerId)) {
      throw new Error(`saveTranscript: unknown speakerId "${speakerId}" for meeting ${id}`)
    }
  }
  if (kind !== 'note' && speaking.size > MAX_PARTICIPANTS) {
    throw new Error(
      `saveTranscript: ${speaking.size} speakers exceed MAX_PARTICIPANTS ${MAX_PARTICIPANTS} for meeting ${id}`,
    )
  }
}

/** The earlier participants who still speak, then those who newly do. */
function participants(meeting: Meeting): string[] {
  // A set keeps the place of the first occurrence: with `s2` and `guest` from before and `s1` and
  // `s2` speaking, the result is `s2`, `guest`, `s1`.
  const speaking = usedSpeakers(meeting).map((speaker) => speaker.id)
  return [...new Set([...usedParticipantIds(meeting), ...speaking])]
}
