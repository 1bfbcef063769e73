import type { SearchRequest } from '@kelo/validation'
import type { Scope } from './searchReads.ts'

interface Search {
  query: string
  scope: Scope
}

export function readRequest({ query, tags = [], project, meetingId }: SearchRequest): Search {
  const selected = tags.map((tag) => tag.trim().toLowerCase()).filter(Boolean)
  return {
    // FTS5 takes U+0000 for the end of the expression.
    query: query.replaceAll('\0', ' ').trim().normalize(),
    scope: {
      project,
      meetingId: meetingId || null,
      tags: selected.length > 0 ? JSON.stringify(selected) : null,
    },
  }
}

/** The text as one FTS5 string, in which no character is read as query syntax. */
export function ftsString(text: string): string {
  return `"${text.replaceAll('"', '""')}"`
}
