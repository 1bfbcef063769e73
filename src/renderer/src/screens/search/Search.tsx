/*
 * Holds the query of the search screen and chooses what stands under the command bar. The query
 * changes through typing, the bar's refinements, a project's rename or a clicked tag, and each new
 * query goes to useSearchResults. An inactive query shows the start page, hits show the results,
 * and anything else shows the page for nothing found.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { AnnouncementStripSlot } from '../../announcements/Announcements.tsx'
import { withAddedTag } from '../../components/tags/tagRules.ts'
import {
  useAppActions,
  useAppState,
  useGetAppState,
  useRenamedProject,
} from '../../state/useApp.ts'
import { CommandBar } from './CommandBar.tsx'
import { NothingFound } from './NothingFound.tsx'
import { Results } from './Results.tsx'
import { StartPage } from './StartPage.tsx'
import { isActive, type SearchQuery, useSearchResults } from './useSearchResults.ts'
import './search.css'

/** Starts in the library's project, follows its renames, and takes in every tag of a chip. */
function useQuery() {
  const getState = useGetAppState()
  const { clearPendingTag } = useAppActions()
  const pendingTag = useAppState((state) => state.pendingTag)
  const [query, setQuery] = useState<SearchQuery>(() => ({
    text: '',
    project: getState().projectFilter,
    tags: [],
  }))

  useRenamedProject(({ name, successor }) => {
    // A query over another project, or over all of them, is left alone.
    if (name === query.project) setQuery({ ...query, project: successor })
  })

  useLayoutEffect(() => {
    if (pendingTag === null) return
    setQuery(({ text, tags }) => ({
      text,
      project: null,
      tags: [...withAddedTag(tags, pendingTag)],
    }))
    // The tag is used up here. Back at null, the state changes again when the same tag is clicked
    // later, and the effect runs anew.
    clearPendingTag()
  }, [pendingTag, clearPendingTag])

  const refine = (change: Partial<SearchQuery>) => setQuery((last) => ({ ...last, ...change }))
  return { query, refine }
}

export function Search() {
  const { query, refine } = useQuery()
  const { hits, failed } = useSearchResults(query)
  const field = useRef<HTMLInputElement>(null)

  function type(text: string) {
    refine({ text })
    field.current?.focus()
  }

  function body() {
    if (!isActive(query)) return <StartPage onPick={type} />
    // Hits come before the failure: when a later search fails, the earlier hits stay on screen.
    if (hits.length > 0) return <Results query={query} hits={hits} />
    const widen = () => refine({ project: null })
    return <NothingFound query={query} failed={failed} onWiden={widen} />
  }

  return (
    <div className="screen-scroller">
      <CommandBar field={field} query={query} onType={type} onRefine={refine} />
      <AnnouncementStripSlot />
      <div className="search-body">{body()}</div>
    </div>
  )
}
