/**
 * Builds a new record, and leaves `record` itself unchanged.
 */
export function mapValues<From, To>(record: Record<string, From>, map: (value: From) => To) {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, map(value)]))
}
