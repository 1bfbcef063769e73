/*
 * Draws the search field and the project and tag filters over a query that the parent owns. Typing
 * goes out through onType and the filters through onRefine, and the new query comes back as a
 * prop. The tags on offer depend on the chosen project, and the field takes the focus on each
 * visit.
 */
import { Icon } from '@kelo/ui'
import { type RefObject, useEffect, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { projectOf } from '../../../../shared/meetings/projects.ts'
import { Select } from '../../components/select/Select.tsx'
import { TagFilter } from '../../components/tags/TagFilter.tsx'
import { distinctTagsByFrequency } from '../../components/tags/tagRules.ts'
import { searchHotkeyLabel } from '../../lib/browser/platform.ts'
import { useAppState } from '../../state/useApp.ts'
import type { SearchQuery } from './useSearchResults.ts'

/** No project can have this name. */
const ALL_PROJECTS = ''

/**
 * A project of null means every meeting is in scope. The list is rebuilt only when the meetings or
 * the project change, not at each typed letter.
 */
function useTagsIn(project: string | null): string[] {
  const meetings = useAppState((state) => state.meetings)
  return useMemo(() => {
    const inScope = meetings.filter((meeting) => project === null || projectOf(meeting) === project)
    // The sort replaces the order by frequency with an alphabetical one, so here the helper serves
    // only to gather the distinct tags.
    return distinctTagsByFrequency(inScope).sort((one, other) => one.localeCompare(other))
  }, [meetings, project])
}

/**
 * onRefine receives just the part that changed, so the parent has to merge it into the query and
 * not replace the query with it.
 */
interface CommandBarProps {
  field: RefObject<HTMLInputElement | null>
  query: SearchQuery
  onType: (text: string) => void
  onRefine: (change: Partial<SearchQuery>) => void
}

export function CommandBar({ field, query, onType, onRefine }: CommandBarProps) {
  const { t } = useTranslation('search')
  const projectNames = useAppState((state) => state.projectNames)
  const allTags = useTagsIn(query.project)
  const visits = useAppState((state) => state.visits)

  // Depends on `visits` although the effect never reads it: a change of that value is what brings
  // the focus back to the field while this component stays mounted.
  useEffect(() => {
    field.current?.focus()
    // Whatever closes along with the previous screen may still hand the focus elsewhere.
    const frame = requestAnimationFrame(() => field.current?.focus())
    // Without this, a frame still waiting after an unmount or a newer visit would run its focus
    // call late.
    return () => cancelAnimationFrame(frame)
  }, [field, visits])

  // The project is null in the query but a string in the Select, so ALL_PROJECTS stands in for
  // null on the way in and is turned back into null on the way out. A real project with that same
  // name could not be chosen.
  return (
    <search className="search-bar">
      <div className="input search-field">
        <Icon name="search" size={17} />
        <input
          ref={field}
          aria-label={t('searchPlaceholder')}
          placeholder={t('searchPlaceholder')}
          spellCheck={false}
          value={query.text}
          onChange={(event) => onType(event.target.value)}
        />
        {query.text === '' ? (
          <kbd>{searchHotkeyLabel()}</kbd>
        ) : (
          <button
            type="button"
            className="icon-btn"
            aria-label={t('clear')}
            onClick={() => onType('')}
          >
            <Icon name="x" size={15} />
          </button>
        )}
      </div>
      <Select
        className="search-proj"
        ariaLabel={t('projectLabel')}
        icon={<Icon name="folder" size={15} />}
        align="end"
        options={[
          { value: ALL_PROJECTS, label: t('allProjects') },
          ...projectNames.map((name) => ({ value: name, label: name })),
        ]}
        value={query.project ?? ALL_PROJECTS}
        onChange={(name) => onRefine({ project: name === ALL_PROJECTS ? null : name })}
      />
      <TagFilter allTags={allTags} selected={query.tags} onChange={(tags) => onRefine({ tags })} />
    </search>
  )
}
