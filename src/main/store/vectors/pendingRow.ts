/** A segment that has no vector yet. */
export interface PendingVecRow {
  id: string
  meeting_id: string
  text: string
  project: string
}

const FIELDS = ['id', 'meeting_id', 'text', 'project']

/** SQLite lets a TEXT column hold a blob, which the embedder must never be given. */
export function isPendingVecRow(row: Record<string, unknown>): row is typeof row & PendingVecRow {
  return FIELDS.every((field) => typeof row[field] === 'string')
}

/** Names and types only, since a row carries meeting text. */
export function describeRowShape(row: Record<string, unknown>): string {
  const present = Object.entries(row)
    .map(([field, value]) => `${field}:${value === null ? 'null' : typeof value}`)
    .sort()
  const missing = FIELDS.filter((field) => !(field in row))
  return `present={${present.join(', ')}} missing={${missing.join(', ')}}`
}
