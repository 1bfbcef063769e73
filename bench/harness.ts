/** One figure beside a baseline taken in the same run; the table shows their ratio. */
export interface Measurement {
  name: string
  unit: 'ms' | 'MB' | 'objects' | '%'
  value: number
  baseline: { name: string; value: number }
  /** The ratio that we expect not to exceed. Reported, never enforced. */
  expectedAtMost?: number
  /** In place of a ratio, a limit on the figure itself. */
  expectedValueAtMost?: number
  /** The same for a figure of which more is better. */
  expectedValueAtLeast?: number
}

/** What a `*.bench.ts` file exports as its default. */
export type Benchmark = () => Promise<Measurement[]>

export async function elapsedMs(run: () => unknown): Promise<number> {
  const start = performance.now()
  await run()
  return performance.now() - start
}

/** For how long `run` leaves nothing else a turn, at most. */
export async function longestPauseMs(run: () => Promise<unknown>): Promise<number> {
  let longest = 0
  let last = performance.now()
  const watch = setInterval(() => {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
  }, 1)
  await run()
  clearInterval(watch)
  return Math.max(longest, performance.now() - last)
}

/** The median for a `fraction` of 0.5, and the greatest value for 1. */
export function percentile(values: number[], fraction: number): number {
  const rank = Math.min(values.length - 1, Math.floor(fraction * values.length))
  return values.toSorted((a, b) => a - b)[rank] ?? Number.NaN
}

/** The median time of `run` in milliseconds, after one call that warms it up. */
export async function medianMs(run: () => unknown, rounds = 7): Promise<number> {
  await run()
  const times: number[] = []
  for (let round = 0; round < rounds; round += 1) times.push(await elapsedMs(run))
  return percentile(times, 0.5)
}
