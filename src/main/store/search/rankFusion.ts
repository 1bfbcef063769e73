/** Scores by meeting id. The map's own order breaks ties. */
export type Scores = Map<string, number>

/** Neighbouring ranks count nearly the same, so what is found in several ways comes first. */
export const FLAT = 60
/** The second counts half of the first, so the best of each way of finding come first. */
export const STEEP = 1

/**
 * Reciprocal-rank fusion: adds what one way of finding meetings says for each of them. The best id
 * comes first, and one that is repeated counts where it first appears.
 */
export function addRanks(scores: Scores, ids: readonly string[], slope: number, weight = 1): void {
  for (const id of new Set(ids)) {
    scores.set(id, (scores.get(id) ?? 0) + weight / (slope + ids.indexOf(id)))
  }
}

/** Adds the same to each. */
export function lift(scores: Scores, ids: readonly string[], by: number): void {
  for (const id of ids) scores.set(id, (scores.get(id) ?? 0) + by)
}
