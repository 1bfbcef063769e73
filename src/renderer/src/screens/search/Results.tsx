/*
 * Shows the hits of a search as a summary line followed by one card for each hit. Results indexes
 * the app's meetings by id and hands each card its current meeting, so tags and time come from the
 * live list, while title, project and fragments come from the hit. One trimmed term, taken from
 * the query, decides the wording of the summary and what is marked in titles and fragments.
 */
import type { ListedMeeting, SearchHit } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { TagEditor } from '../../components/tags/TagEditor.tsx'
import { dateLabelOf } from '../../lib/meetings/dateLabel.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { excerpt, highlight } from './matches.ts'
import { type SearchQuery, termOf } from './useSearchResults.ts'
import './results.css'

function Marked({ text, term }: { text: string; term: string }) {
  // The start offset is the key because one word can occur several times in a text. Unmarked
  // pieces are plain strings, which React takes without a key.
  return highlight(text, term).map((piece) =>
    piece.marked ? <mark key={piece.start}>{piece.text}</mark> : piece.text,
  )
}

interface HitGroupProps {
  hit: SearchHit
  /** Absent when the meeting has left the list since the search. */
  meeting: ListedMeeting | undefined
  term: string
}

function HitGroup({ hit, meeting, term }: HitGroupProps) {
  const { t, i18n } = useTranslation('search')
  const { openMeeting, searchTag } = useAppActions()
  const { fragments } = hit
  const date = meeting ? dateLabelOf(meeting, i18n.language) : hit.date
  // Dropping empty values keeps stray separators out of the joined line. A hit in «Работа» whose
  // meeting has left the list has no time, and reads «Работа · 2026-09-22».
  const facts = [hit.project, date, meeting?.time].filter(Boolean)
  const open = () => openMeeting(hit.meetingId)

  return (
    <article className="card search-hit">
      <button type="button" className="list-row search-hit-head" onClick={open}>
        <span className="search-hit-title serif">
          <Marked text={hit.title} term={term} />
        </span>
        <span className="search-hit-facts">{facts.join(' · ')}</span>
        {fragments.length > 0 && <span className="badge brass">{fragments.length}</span>}
      </button>
      {meeting && meeting.tags.length > 0 && (
        <TagEditor tags={meeting.tags} onTagClick={searchTag} />
      )}
      {fragments.length > 0 && (
        <p className="search-hit-caption">
          <Icon name="message" size={13} />
          {t('transcriptLabel')}
        </p>
      )}
      {fragments.map(({ tc, speakerName, text }, index) => (
        <button key={index} type="button" className="list-row search-fragment" onClick={open}>
          <span className="search-fragment-time mono">{tc}</span>
          <span>
            {speakerName && <b>{speakerName}: </b>}
            <Marked text={excerpt(text, term)} term={term} />
          </span>
        </button>
      ))}
    </article>
  )
}

interface ResultsProps {
  query: SearchQuery
  hits: SearchHit[]
}

function Summary({ query, hits }: ResultsProps) {
  const { t } = useTranslation('search')
  const term = termOf(query)
  const count = hits.length
  // Counts fragments, not occurrences of the term: two hits with 3 and 0 fragments give 3 matches
  // in 2 meetings.
  const matches = hits.reduce((sum, hit) => sum + hit.fragments.length, 0)

  return (
    <div className="search-summary">
      <span className="eyebrow">{t('resultsLabel')}</span>
      {term ? (
        <span role="status">
          <b>{matches}</b> {t('match', { count: matches })} {t('connectorIn')} {count}{' '}
          {t('meetingIn', { count })}
        </span>
      ) : (
        <span role="status">
          <b>{count}</b> {t('meeting', { count })} {t('byTags')}
        </span>
      )}
      <span className="search-summary-query ellipsis">
        {term ? `«${term}»` : query.tags.join(', ')}
      </span>
    </div>
  )
}

export function Results({ query, hits }: ResultsProps) {
  const meetings = useAppState((state) => state.meetings)
  // Rebuilt only when the list of meetings changes, so new hits alone reuse the index.
  const byId = useMemo(() => new Map(meetings.map((meeting) => [meeting.id, meeting])), [meetings])
  const term = termOf(query)

  return (
    <div className="search-results">
      <Summary query={query} hits={hits} />
      {hits.map((hit) => (
        <HitGroup key={hit.meetingId} hit={hit} meeting={byId.get(hit.meetingId)} term={term} />
      ))}
    </div>
  )
}
