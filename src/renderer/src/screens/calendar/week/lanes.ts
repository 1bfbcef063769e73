/** Parallel lanes for spans that are placed in the order of their starts. */
export function createLanes() {
  const ends: number[] = []

  return {
    /** Takes the lowest lane that is free at `start`, or opens another, and gives its index. */
    place(start: number, end: number): number {
      const free = ends.findIndex((busyUntil) => busyUntil <= start)
      const lane = free === -1 ? ends.length : free
      ends[lane] = end
      return lane
    },
    count: () => ends.length,
  }
}
