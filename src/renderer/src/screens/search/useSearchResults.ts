/*
 * Turns a query into hits: after a pause in typing it asks each project in scope and publishes the
 * merged answer. A change of query or meetings cancels the waiting timer and makes any running
 * search outdated, so its answer is dropped. A failure keeps the hits that are already there.
 */
import type { SearchHit } from '@kelo/shared-types'
import { resultsBucket } from '@kelo/validation'
import { useEffect, useRef, useState } from 'react'
import { createGeneration } from '../../../../shared/generation.ts'
import { i18n } from '../../i18n/i18n.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { searchProjects } from '../../lib/meetings/searchProjects.ts'
import { say } from '../../lib/speech.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { rememberQuery } from './recentQueries.ts'

const TYPING_PAUSE_MS = 200

export interface SearchQuery {
  /** As typed, untrimmed. */
  text: string
  /** Null searches all projects. */
  project: string | null
  tags: string[]
}

/**
 * Composes letters too, so «й» entered as «и» with a combining breve equals the single character.
 */
export const termOf = ({ text }: SearchQuery) => text.trim().normalize()

export const isActive = (query: SearchQuery) => termOf(query) !== '' || query.tags.length > 0

/** The hits of the last search that was answered, best first, and whether a later one has failed. */
export function useSearchResults(query: SearchQuery) {
  const { searchMeetings, track } = useAppActions()
  const projectNames = useAppState((state) => state.projectNames)
  // A change to any meeting can change what is found.
  const meetings = useAppState((state) => state.meetings)
  const [hits, setHits] = useState<SearchHit[]>([])
  const [failed, setFailed] = useState(false)
  const [runs] = useState(createGeneration)
  const lastReported = useRef('')
  // Set during render, so old hits are gone before the next query starts. The length check stops
  // this from repeating endlessly.
  if (!isActive(query) && hits.length > 0) setHits([])

  useEffect(() => {
    if (!isActive(query)) return
    const { project: choice, tags } = query
    const term = termOf(query)
    const isCurrent = runs.current()

    function record(found: SearchHit[]) {
      // A search repeated because the meetings changed has the same signature and is not reported
      // twice.
      const signature = [term, choice, tags].join('|')
      if (signature !== lastReported.current) {
        lastReported.current = signature
        track('search_performed', { results_bucket: resultsBucket(found.length) })
        if (found.length === 0) say(i18n.t('search:noMatchesFor', { term }))
      }
      if (found.length > 0) rememberQuery(term)
    }

    async function run() {
      // A request never crosses the border of a project.
      const scope = choice === null ? projectNames : [choice]
      // Checked before each project, so an outdated search sends no further requests.
      const found = await searchProjects(scope, async (project) =>
        isCurrent() ? searchMeetings({ query: term, project, tags }) : [],
      )
      if (!isCurrent()) return
      setHits(found)
      setFailed(false)
      // A search by tags alone has no term to report or remember.
      if (term) record(found)
    }

    function onFailure(error: unknown) {
      logFailure('search')(error)
      if (isCurrent()) setFailed(true)
    }

    const timer = setTimeout(() => run().catch(onFailure), TYPING_PAUSE_MS)
    return () => {
      clearTimeout(timer)
      runs.next()
    }
  }, [query, projectNames, meetings, runs, searchMeetings, track])

  return { hits, failed }
}
