import type { Meeting } from '@kelo/shared-types'
import { useMemo } from 'react'
import { TagEditor } from '../../../components/tags/TagEditor.tsx'
import { distinctTagsByFrequency } from '../../../components/tags/tagRules.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { MeetingTitle } from './MeetingTitle.tsx'
import { MetaLine } from './MetaLine.tsx'
import './header.css'

interface MeetingHeaderProps {
  meeting: Meeting
  participantCount: number
}

export function MeetingHeader({ meeting, participantCount }: MeetingHeaderProps) {
  const { setMeetingTags, searchTag } = useAppActions()
  const meetings = useAppState((s) => s.meetings)
  const allTags = useMemo(() => distinctTagsByFrequency(meetings), [meetings])

  return (
    <header className="meeting-header">
      <div className="meeting-title-row">
        <MeetingTitle meeting={meeting} />
      </div>
      <MetaLine meeting={meeting} participantCount={participantCount} />
      <TagEditor
        tags={meeting.tags}
        allTags={allTags}
        onChange={(tags) => setMeetingTags(meeting.id, tags)}
        onTagClick={searchTag}
      />
    </header>
  )
}
