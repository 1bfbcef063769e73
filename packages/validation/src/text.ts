import { z } from 'zod'

/**
 * Checks a string's length in UTF-16 units, as `String.length` and an input's `maxLength` count
 * it. Zod's own `min` and `max` count code points, so they would let twice as many emoji through.
 */
export function units(min: number, max: number) {
  return z.core._check<string>((payload) => {
    const input = payload.value
    const common = { origin: 'string', inclusive: true, input, continue: true } as const
    if (input.length < min) payload.issues.push({ ...common, code: 'too_small', minimum: min })
    if (input.length > max) payload.issues.push({ ...common, code: 'too_big', maximum: max })
  })
}

export function text(min: number, max: number) {
  return z.string().check(units(min, max))
}

/** What is searched by its letters: macOS hands over names in which «й» is two characters. */
export function composedText(min: number, max: number) {
  return z.string().normalize().check(units(min, max))
}

/** Trims and composes first, so the bounds apply to what is kept. */
export function trimmedText(min: number, max: number) {
  return z.string().trim().normalize().check(units(min, max))
}

/** The first `max` units, or one fewer where the cut would leave half of an emoji behind. */
export function cutText(value: string, max: number): string {
  return value.length <= max ? value : value.slice(0, max).replace(/[\uD800-\uDBFF]$/, '')
}
