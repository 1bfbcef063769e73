/*
 * Lays out the top of the meeting screen: title and share button in one row, then the facts, the
 * mark of the last share and the tags. It keeps no state; the parts receive the same meeting and
 * change it through app actions, so an edit shows once a new `meeting` is passed down.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import type { TranscriptEditorHandle } from '@kelo/ui'
import type { RefObject } from 'react'
import { TagEditor } from '../../../components/tags/TagEditor.tsx'
import { useAppActions } from '../../../state/useApp.ts'
import { MeetingTitle } from './MeetingTitle.tsx'
import { MetaLine } from './MetaLine.tsx'
import { ShareButton, ShareMark } from './Sharing.tsx'
import './header.css'

interface MeetingHeaderProps {
  meeting: ListedMeeting
  participantCount: number
  /**
   * Merely passed through: the share button flushes this editor before it opens its dialog. It is
   * null while no editor is mounted.
   */
  transcriptEditor: RefObject<TranscriptEditorHandle | null>
}

export function MeetingHeader({ meeting, participantCount, transcriptEditor }: MeetingHeaderProps) {
  const { setMeetingTags, searchTag } = useAppActions()

  return (
    <header className="meeting-header">
      <div className="meeting-title-row">
        <MeetingTitle meeting={meeting} />
        <ShareButton meeting={meeting} transcriptEditor={transcriptEditor} />
      </div>
      <MetaLine meeting={meeting} participantCount={participantCount} />
      <ShareMark meeting={meeting} />
      <TagEditor
        tags={meeting.tags}
        onChange={(change) => setMeetingTags(meeting.id, change)}
        onTagClick={searchTag}
      />
    </header>
  )
}
