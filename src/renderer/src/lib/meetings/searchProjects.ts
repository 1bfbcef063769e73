import type { SearchHit } from '@kelo/shared-types'

/**
 * The hits of several projects: best first, and the newest of equals. The projects take turns, as
 * one search holds up the main process only briefly, and hundreds at once would do so for seconds.
 */
export async function searchProjects(
  projects: readonly string[],
  search: (project: string) => Promise<SearchHit[]>,
): Promise<SearchHit[]> {
  const hits: SearchHit[] = []
  for (const project of projects) hits.push(...(await search(project)))
  return hits.sort((a, b) => b.score - a.score || b.date.localeCompare(a.date))
}
