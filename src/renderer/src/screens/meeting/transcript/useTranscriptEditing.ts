import type { ListedMeeting, Meeting, Segment } from '@kelo/shared-types'
import type { TranscriptSegment } from '@kelo/ui'
import { isSplit } from '../../../lib/meetings/meetingFacts.ts'
import { findMeeting } from '../../../state/meetings/meetingList.ts'
import { useAppActions, useGetAppState } from '../../../state/useApp.ts'
import { createDrafts, useDraft } from '../drafts.ts'

const drafts = createDrafts<Segment[]>()

// Copied turns outlast a restart, after which the revisions in the editors' keys begin anew.
const RUN_ID = crypto.randomUUID()

// A split replaces the whole text, perhaps while another screen is shown. What was typed before it
// stays behind under the old key.
const draftKey = (meeting: ListedMeeting) => `${meeting.id}:${isSplit(meeting) ? 'split' : 'whole'}`

export const isTranscriptStored = (meeting: ListedMeeting) => drafts.isStored(draftKey(meeting))

function toStored({ ai, ...segment }: TranscriptSegment): Segment {
  return ai ? { ...segment, ai } : segment
}

export type TranscriptEditing = ReturnType<typeof useTranscriptEditing>

/** Ties an editor to one text of one meeting, and keeps what it could not save. */
export function useTranscriptEditing(meeting: Meeting) {
  const { saveTranscript } = useAppActions()
  const getState = useGetAppState()
  const key = draftKey(meeting)
  const draft = useDraft(drafts, key, meeting.segments)

  // Asked by an editor as it goes, when this render is no longer the latest.
  function isStillTheText() {
    const stored = findMeeting(getState(), meeting.id)
    return stored !== undefined && draftKey(stored) === key && !draft.isSuperseded()
  }

  return {
    editorKey: draft.editorKey,
    failed: draft.failed,
    exported: draft.exported,
    /** Gives the stored text a new editor, whose undo cannot bring the old one back. */
    restart: () => drafts.supersede(key),

    editorProps: {
      segments: meeting.segments,
      textId: `${RUN_ID}:${draft.editorKey}`,
      draft: draft.content,
      defaultSpeakerId: meeting.speakers[0]?.id ?? '',
      shouldCommitOnUnmount: isStillTheText,
      onCommit(edited: TranscriptSegment[], isFurther: boolean) {
        const segments = edited.map(toStored)
        return drafts.save(key, segments, () => saveTranscript(meeting.id, segments, isFurther))
      },
    },
  }
}
