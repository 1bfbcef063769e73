/*
 * Fills the search screen while there is no query: a greeting with the number of meetings, the
 * recent queries, and hints on what is searched. Picking a recent query passes its text up through
 * onPick, and the search screen then treats it as typed text.
 */
import { Icon } from '@kelo/ui'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAppState } from '../../state/useApp.ts'
import { forgetQueries, readRecentQueries } from './recentQueries.ts'

/**
 * Pairs of icon and translation key, shown in this order. «as const» keeps them as literal types
 * instead of plain strings, so a misspelt name can fail the type check.
 */
const HINTS = [
  ['message', 'hintTitles'],
  ['tag', 'hintTags'],
  ['mic', 'hintTranscripts'],
] as const

interface StartPageProps {
  onPick: (query: string) => void
}

function RecentQueries({ onPick }: StartPageProps) {
  const { t } = useTranslation('search')
  // The function itself is passed, so storage is read once on mounting and not on each render.
  const [queries, setQueries] = useState(readRecentQueries)

  // Storage and state are emptied separately, because removing the stored list does not make this
  // component render again.
  function clear() {
    forgetQueries()
    setQueries([])
  }

  return (
    <section className="card search-panel">
      <div className="search-panel-head">
        <h2 className="eyebrow">{t('recentQueries')}</h2>
        {queries.length > 0 && (
          <button type="button" className="link-btn" onClick={clear}>
            {t('clear')}
          </button>
        )}
      </div>
      {queries.length === 0 && <p className="search-panel-line muted">{t('recentEmpty')}</p>}
      {queries.map((query) => (
        <button key={query} type="button" className="list-row" onClick={() => onPick(query)}>
          <Icon name="search" size={15} />
          <span className="ellipsis">{query}</span>
        </button>
      ))}
    </section>
  )
}

export function StartPage({ onPick }: StartPageProps) {
  const { t } = useTranslation('search')
  // Also goes to the translation, where i18next picks the plural form by it.
  const count = useAppState((state) => state.meetings.length)

  return (
    <div className="search-start">
      <section className="card search-hero">
        <div className="search-hero-head">
          <span className="eyebrow">{t('quickStart')}</span>
          <span className="badge brass">
            {count} {t('meeting', { count })}
          </span>
        </div>
        <h1>{t('heroTitle')}</h1>
        <p>{t('heroBody')}</p>
      </section>
      <RecentQueries onPick={onPick} />
      <section className="card search-panel">
        <div className="search-panel-head">
          <h2 className="eyebrow">{t('whereSearches')}</h2>
        </div>
        {HINTS.map(([icon, text]) => (
          <p key={text} className="search-panel-line">
            <Icon name={icon} size={15} />
            {t(text)}
          </p>
        ))}
      </section>
    </div>
  )
}
