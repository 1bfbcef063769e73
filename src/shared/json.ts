/** The value that a text holds. A missing or damaged text reads as `undefined`. */
export function jsonParse(text: string | null): unknown {
  try {
    return JSON.parse(text ?? '')
  } catch {
    return undefined
  }
}

/** The strings of a JSON list, and none when the text holds anything else. */
export function jsonStrings(text: string | null): string[] {
  const value = jsonParse(text)
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : []
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The members of a JSON object, or undefined when the text holds anything else. */
export function readJsonObject(text: string): Record<string, unknown> | undefined {
  const value = jsonParse(text)
  return isRecord(value) ? value : undefined
}
