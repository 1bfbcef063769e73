import { randomInt } from 'node:crypto'

/**
 * An id for a meeting or a note. The clock alone will not do: two can be made in one millisecond,
 * and storing the second would replace the first.
 */
export function timeOrderedId(prefix: string): string {
  const random = randomInt(36 ** 4).toString(36)
  return `${prefix}${Date.now().toString(36)}${random.padStart(4, '0')}`
}
