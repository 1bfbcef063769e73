import type { Meeting } from '@kelo/shared-types'

type Dated = Pick<Meeting, 'id' | 'date' | 'time'>

/** Newest first, in the very order in which the index database lists meetings. */
export function compareMeetingsByRecency(a: Dated, b: Dated): number {
  return descending(a.date, b.date) || descending(a.time, b.time) || descending(a.id, b.id)
}

function descending(a: string, b: string): number {
  if (a === b) return 0
  return a > b ? -1 : 1
}
