/** Flattens the difference between neighbouring ranks, so that no single leg decides alone. */
export const K = 60

/** One way of finding meetings: their ids, best first. An id counts where it first appears. */
export interface Leg {
  ids: readonly string[]
  weight: number
}

/** Scores by meeting id. The map's own order breaks ties. */
export type Scores = Map<string, number>

/** Reciprocal-rank fusion. Meetings are listed in the order in which the legs first name them. */
export function fuseLegs(legs: readonly Leg[]): Scores {
  const scores: Scores = new Map()
  for (const { ids, weight } of legs) {
    for (const id of new Set(ids)) {
      scores.set(id, (scores.get(id) ?? 0) + weight / (K + ids.indexOf(id)))
    }
  }
  return scores
}
