/** The members of a JSON object, or undefined when the text holds anything else. */
export function readJsonObject(text: string): Record<string, unknown> | undefined {
  try {
    const value = JSON.parse(text)
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? value : undefined
  } catch {
    // The text came from the network; each caller has its own answer to a broken one.
    return undefined
  }
}
