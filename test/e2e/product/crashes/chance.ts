import { createHash } from 'node:crypto'
import { setTimeout as delay } from 'node:timers/promises'

export type Chance = ReturnType<typeof createChance>

/** The same seed makes the same choices. Where they fall in time is up to the machine. */
export function createChance(seed: string) {
  let draws = 0
  const below = (limit: number) =>
    createHash('sha256').update(`${seed}:${draws++}`).digest().readUInt32BE() % limit

  return {
    below,
    pick: <T>(items: readonly T[]): T | undefined => items[below(items.length)],
    pause: (maxMs: number) => delay(below(maxMs)),
  }
}
