/** Scores of what was found, such as the ids of meetings. The map's own order breaks ties. */
export type Scores<T = string> = Map<T, number>

/**
 * Reciprocal-rank fusion: adds what one way of finding says. The best comes first, and what is repeated
 * counts where it first appears. The smaller `k`, the more the first ones stand out.
 */
export function addRanks<T>(
  scores: Scores<T>,
  found: readonly T[],
  k: number,
  weightOf: (one: T) => number = () => 1,
): void {
  const ranks = new Map<T, number>()
  for (const [rank, one] of found.entries()) if (!ranks.has(one)) ranks.set(one, rank)
  for (const [one, rank] of ranks) {
    scores.set(one, (scores.get(one) ?? 0) + weightOf(one) / (k + rank))
  }
}
