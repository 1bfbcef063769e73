/*
 * Fills the place of the results when there are none, telling a failed search apart from one that
 * matched nothing. Failure takes precedence in both the heading and the advice.
 */
import { Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { useSaid } from '../../lib/speech.ts'
import { type SearchQuery, termOf } from './useSearchResults.ts'

interface NothingFoundProps {
  query: SearchQuery
  /** The search has no answer, so nothing is known of what there is. */
  failed: boolean
  /**
   * Called from the link that is offered only when a project narrows the search and the search
   * itself did not fail.
   */
  onWiden: () => void
}

export function NothingFound({ query, failed, onWiden }: NothingFoundProps) {
  const { t } = useTranslation('search')
  const term = termOf(query)
  const { project } = query
  // Only a failure is passed on to be spoken; an empty result gives false here.
  useSaid(failed && t('failed'))
  // Without a term only the tags can be named as the reason, so the message speaks of them.
  const nothing = term ? t('noMatchesFor', { term }) : t('noMeetingsWithTags')

  return (
    <div className="empty-state search-nothing">
      <div className="big-ic">
        <Icon name="search" size={26} />
      </div>
      <h2>{failed ? t('failed') : nothing}</h2>
      {failed || project === null ? (
        <p>{t(failed ? 'tryAgain' : 'checkSpelling')}</p>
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
