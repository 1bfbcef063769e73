import type { SearchHit, Segment, Speaker } from '@kelo/shared-types'
import type { SearchRequest } from '@kelo/validation'
import { searchProjects } from '../../lib/meetings/searchProjects.ts'

/** A meeting's whole transcript, with what its headers name. */
export interface FullText {
  segments: Segment[]
  speakers: Speaker[]
  title: string
  date: string
}

/** What a question is about. Only the two wider scopes number their fragments and search again. */
export type AgentContextScope =
  | { kind: 'meeting'; meetingId: string; project: string; fullText?: FullText }
  | { kind: 'project'; projectName: string }
  | { kind: 'whole-base'; projectNames: string[] }

export type ScopeKind = AgentContextScope['kind']
export type SearchMeetings = (request: SearchRequest) => Promise<SearchHit[]>

export function deriveAgentScope(
  pinned: { id: string; project: string } | undefined,
  projectNames: string[],
  activeProject: string | null,
): AgentContextScope {
  if (pinned) return { kind: 'meeting', meetingId: pinned.id, project: pinned.project }
  if (activeProject) return { kind: 'project', projectName: activeProject }
  return { kind: 'whole-base', projectNames }
}

/** The first of each list, then the second of each, and so on. */
export function interleave<T>(lists: T[][]): T[] {
  const longest = Math.max(0, ...lists.map((list) => list.length))
  return Array.from({ length: longest }, (_, at) => lists.flatMap((list) => list[at] ?? [])).flat()
}

/** The hits for a query, best first. */
export async function searchForScope(
  query: string,
  scope: AgentContextScope,
  search: SearchMeetings,
): Promise<SearchHit[]> {
  switch (scope.kind) {
    case 'meeting':
      return search({ query, project: scope.project, meetingId: scope.meetingId })
    case 'project':
      return search({ query, project: scope.projectName })
    case 'whole-base':
      return searchProjects(scope.projectNames, (project) => search({ query, project }))
  }
}
