/** One figure beside a baseline taken in the same run; the table shows their ratio. */
export interface Measurement {
  name: string
  unit: 'ms' | 'MB'
  value: number
  baseline: { name: string; value: number }
  /** The ratio that we expect not to exceed. Reported, never enforced. */
  expectedAtMost?: number
}

/** What a `*.bench.ts` file exports as its default. */
export type Benchmark = () => Promise<Measurement[]>

/** The median time of `run` in milliseconds, after one call that warms it up. */
export async function medianMs(run: () => unknown, rounds = 7): Promise<number> {
  await run()
  const times: number[] = []
  for (let round = 0; round < rounds; round += 1) {
    const start = performance.now()
    await run()
    times.push(performance.now() - start)
  }
  return times.sort((a, b) => a - b)[Math.floor(rounds / 2)] ?? Number.NaN
}
