import type { SearchRequest } from '@kelo/validation'
import type { Scope } from './searchReads.ts'

interface Search {
  query: string
  /** Lower-cased; a meeting needs any one of them. */
  tags: string[]
  scope: Scope
}

export function readRequest({ query, tags = [], project, meetingId }: SearchRequest): Search {
  return {
    // FTS5 takes U+0000 for the end of the expression.
    query: query.replaceAll('\0', ' ').trim(),
    tags: tags.map((tag) => tag.trim().toLowerCase()).filter(Boolean),
    scope: { project, meetingId: meetingId || null },
  }
}

/** The text as one FTS5 string, in which no character is read as query syntax. */
export function ftsString(text: string): string {
  return `"${text.replaceAll('"', '""')}"`
}
