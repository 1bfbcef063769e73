import type { Meeting } from '@kelo/shared-types'
import { KeloAgentMark } from '@kelo/ui'
import { useDeferredValue, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { projectOf } from '../../../../shared/meetings/projects.ts'
import { AnnouncementStripSlot } from '../../announcements/Announcements.tsx'
import { distinctTagsByFrequency } from '../../components/tags/tagRules.ts'
import { isSame } from '../../lib/store.ts'
import { useAppState } from '../../state/useApp.ts'
import { MeetingCard } from './MeetingCard.tsx'
import './library.css'

/** Enough cards to fill a tall window. */
const FIRST_CARDS = 20

/** The same list for as long as it reads the same, so that a change redraws only its own card. */
function useSuggestedTags(meetings: Meeting[]): string[] {
  const ranked = useMemo(() => distinctTagsByFrequency(meetings), [meetings])
  const [kept, setKept] = useState(ranked)
  if (!isSame(kept, ranked)) setKept(ranked)
  return kept
}

function NoMeetings({ project }: { project: string | null }) {
  const { t } = useTranslation('library')
  const whole = project === null
  return (
    <div className="empty-state library-empty">
      <KeloAgentMark size={whole ? 56 : 32} />
      <h2>{whole ? t('empty.title') : t('empty.projectTitle', { project })}</h2>
      <p>{t(whole ? 'empty.sub' : 'empty.projectSub')}</p>
    </div>
  )
}

/** The first cards show at once, and the rest of a long list follows without blocking the window. */
function Cards({ meetings, allTags }: { meetings: Meeting[]; allTags: string[] }) {
  const limit = useDeferredValue(Number.POSITIVE_INFINITY, FIRST_CARDS)
  return (
    <div className="library-cards">
      {meetings.slice(0, limit).map((meeting) => (
        <MeetingCard key={meeting.id} meeting={meeting} allTags={allTags} />
      ))}
    </div>
  )
}

export function Library() {
  const { t } = useTranslation('library')
  const meetings = useAppState((state) => state.meetings)
  const project = useAppState((state) => state.projectFilter)
  const allTags = useSuggestedTags(meetings)
  const listed = meetings.filter((meeting) => project === null || projectOf(meeting) === project)

  return (
    // Each project starts at the top of its list.
    <div key={project} className="library screen-scroller">
      <header className="library-header">
        <h1>{project ?? t('header.allMeetings')}</h1>
      </header>
      <AnnouncementStripSlot />
      {listed.length === 0 ? (
        <NoMeetings project={project} />
      ) : (
        <Cards meetings={listed} allTags={allTags} />
      )}
    </div>
  )
}
