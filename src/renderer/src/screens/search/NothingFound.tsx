import { Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { type SearchQuery, termOf } from './useSearchResults.ts'

interface NothingFoundProps {
  query: SearchQuery
  onWiden: () => void
}

export function NothingFound({ query, onWiden }: NothingFoundProps) {
  const { t } = useTranslation('search')
  const term = termOf(query)
  const { project } = query

  return (
    <div className="empty-state search-nothing">
      <div className="big-ic">
        <Icon name="search" size={26} />
      </div>
      <h2>{term ? t('noMatchesFor', { term }) : t('noMeetingsWithTags')}</h2>
      {project === null ? (
        <p>{t('checkSpelling')}</p>
      ) : (
        <p>
          {t('noResultsInProject', { project })}{' '}
          <button type="button" className="link-btn" onClick={onWiden}>
            {t('searchAllProjects')}
          </button>
        </p>
      )}
    </div>
  )
}
