/*
 * Replaces a meeting's speakers or segments as a whole, or adds and renames a single speaker.
 * Names are stored with their lower-cased and stemmed forms, which must change together. The
 * search tables are not touched here, so the caller has to reindex the meeting in the same
 * transaction.
 */
import type { Segment, Speaker } from '@kelo/shared-types'
import type { Connection } from '../database/sqlite.ts'
import { stemFirstName } from '../search/text/tokenize.ts'

/** Writes speaker and segment rows, inside the caller's transaction and in the order given. */
export function createTranscriptRows(db: Connection) {
  const insertSpeaker = db.prepare(
    `INSERT OR REPLACE INTO speakers (id, meeting_id, name, color, person_id, name_lc, name_stem)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  )
  const updateSpeakerName = db.prepare(
    'UPDATE speakers SET name = ?, name_lc = ?, name_stem = ? WHERE id = ? AND meeting_id = ?',
  )
  const insertSegment = db.prepare(
    `INSERT OR REPLACE INTO segments (id, meeting_id, speaker_id, tc, text, ai)
     VALUES (?, ?, ?, ?, ?, ?)`,
  )
  const deleteSpeakers = db.prepare('DELETE FROM speakers WHERE meeting_id = ?')
  const deleteSegments = db.prepare('DELETE FROM segments WHERE meeting_id = ?')

  function addSpeaker(meetingId: string, { id, name, color, personId }: Speaker): void {
    insertSpeaker.run(id, meetingId, name, color, personId ?? null, ...searchForms(name))
  }

  return {
    addSpeaker,

    // Changes nothing, and reports nothing, if the meeting has no such speaker. The row stays in
    // place, so the speaker keeps its rowid and thus its position when read.
    setSpeakerName(meetingId: string, speakerId: string, name: string): void {
      updateSpeakerName.run(name, ...searchForms(name), speakerId, meetingId)
    },

    setSpeakers(meetingId: string, speakers: readonly Speaker[]): void {
      deleteSpeakers.run(meetingId)
      for (const speaker of speakers) addSpeaker(meetingId, speaker)
    },

    // An empty list leaves the meeting without a transcript. Deleting first removes turns that are
    // no longer in the list and lets the new rowids follow its order, by which reads sort.
    setSegments(meetingId: string, segments: readonly Segment[]): void {
      deleteSegments.run(meetingId)
      for (const { id, speakerId, tc, text, ai } of segments) {
        insertSegment.run(id, meetingId, speakerId, tc, text, ai ? 1 : 0)
      }
    },
  }
}

/**
 * The order matters: callers spread the pair into the placeholders for `name_lc` and `name_stem`.
 */
function searchForms(name: string): [lowerCased: string, stem: string] {
  return [name.toLowerCase(), stemFirstName(name)]
}
