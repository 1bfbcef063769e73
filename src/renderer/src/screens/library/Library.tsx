/*
 * Draws the library: a heading, the announcement strip, and the cards of one project or of all
 * meetings. `Library` reads the project filter and remounts `Entries` for each value; `Entries`
 * filters the meetings and passes them to `useDrawnCards`, which decides how many become cards.
 * When the archive could not be read, an alert with a retry stands in for the empty state.
 */
import { BUSY_BUTTON, Icon, KeloAgentMark } from '@kelo/ui'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { projectOf } from '../../../../shared/meetings/projects.ts'
import { AnnouncementStripSlot } from '../../announcements/Announcements.tsx'
import { atLeast } from '../../lib/busy.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { MeetingCard } from './MeetingCard.tsx'
import { useDrawnCards } from './useDrawnCards.ts'
import './library.css'

function NoMeetings({ project }: { project: string | null }) {
  const { t } = useTranslation('library')
  // A null project means the whole library, which gets a larger mark and other words than one
  // empty project.
  const whole = project === null
  return (
    <div className="empty-state library-empty">
      <KeloAgentMark size={whole ? 56 : 32} />
      <h2>{whole ? t('empty.title') : t('empty.projectTitle', { project })}</h2>
      <p>{t(whole ? 'empty.sub' : 'empty.projectSub')}</p>
    </div>
  )
}

/** An empty list would look as if everything had gone. */
function UnreadArchive({ file, folder }: { file: string; folder: string }) {
  const { t } = useTranslation('library', { keyPrefix: 'unread' })
  const { loadLibrary } = useAppActions()
  const [busy, setBusy] = useState(false)

  async function retry() {
    setBusy(true)
    // `atLeast` wraps the load, and the button stays busy until the wrapped promise settles.
    await atLeast(loadLibrary())
    setBusy(false)
  }

  return (
    <div className="empty-state library-empty" role="alert">
      <div className="icon-tile">
        <Icon name="alert" size={24} />
      </div>
      <h2>{t('title')}</h2>
      <p>{t('sub', { file, folder })}</p>
      <button type="button" className="btn primary" onClick={retry} {...(busy && BUSY_BUTTON)}>
        {t('retry')}
      </button>
    </div>
  )
}

function Entries({ project }: { project: string | null }) {
  const { t } = useTranslation('library')
  const meetings = useAppState((state) => state.meetings)
  const unreadArchive = useAppState((state) => state.unreadArchive)
  // The filter runs before the cards are cut to a batch, so the drawn count and `restPx` refer to
  // this project's list and not to the whole store.
  const listed = meetings.filter((meeting) => project === null || projectOf(meeting) === project)
  const { drawn, restPx, onScroll } = useDrawnCards(listed)

  return (
    <div className="library screen-scroller" onScroll={onScroll}>
      <header className="library-header">
        <h1>{project ?? t('header.allMeetings')}</h1>
      </header>
      <AnnouncementStripSlot />
      {unreadArchive !== null && (
        <UnreadArchive file={unreadArchive.archiveFile} folder={unreadArchive.storageDir} />
      )}
      {listed.length === 0 ? (
        unreadArchive === null && <NoMeetings project={project} />
      ) : (
        <div className="library-cards" style={{ marginBottom: restPx }}>
          {drawn.map((meeting) => (
            <MeetingCard key={meeting.id} meeting={meeting} />
          ))}
        </div>
      )}
    </div>
  )
}

export function Library() {
  // The key also resets the count of cards reached by scrolling, which lives in the state of
  // `Entries`; without it a short visit to another project would inherit that count.
  const project = useAppState((state) => state.projectFilter)
  // Each project starts at the top of its list.
  return <Entries key={project} project={project} />
}
