import type { ListedMeeting } from '@kelo/shared-types'
import { projectOf } from '../../../../../shared/meetings/projects.ts'

/** The projects in the order in which the meetings name them, and then the empty ones. */
export function projectCounts(meetings: ListedMeeting[], saved: string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const name of meetings.map(projectOf)) counts.set(name, (counts.get(name) ?? 0) + 1)
  for (const name of saved) if (!counts.has(name)) counts.set(name, 0)
  return counts
}
