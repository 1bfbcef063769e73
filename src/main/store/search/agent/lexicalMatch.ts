// Titles, tags and summaries are matched here and not in SQL: LIKE knows no word boundary, and
// SQLite folds the case of ASCII letters only.

/** Bounds the scans per row, since the assistant's own follow-up queries can be long. */
const MAX_LEXICAL_MATCHERS = 16

const LEXICAL_LEFT_BOUNDARY = '(?<![\\p{L}\\p{N}])'
const LEXICAL_RIGHT_BOUNDARY = '(?![\\p{L}\\p{N}])'

export interface LexicalRow {
  id: string
  text: string
}

/** A term matches the start of a word; a phrase matches whole words. */
export function buildLexicalMatchers(
  terms: readonly string[],
  phrases: readonly string[],
): RegExp[] {
  const openEnded = terms.slice(0, MAX_LEXICAL_MATCHERS).filter(Boolean).map(escapeRegex)
  const bounded = phrases
    .slice(0, MAX_LEXICAL_MATCHERS)
    .map((phrase) => phrase.toLowerCase().trim())
    .filter(Boolean)
    .map((phrase) => escapeRegex(phrase) + LEXICAL_RIGHT_BOUNDARY)
  return [...openEnded, ...bounded].map((body) => new RegExp(LEXICAL_LEFT_BOUNDARY + body, 'iu'))
}

/**
 * The ids of the matching rows: most distinct matchers first, then the earliest match, then the
 * order of the rows. Rows that share an id count together.
 */
export function rankByLexicalMatch(
  rows: readonly LexicalRow[],
  matchers: readonly RegExp[],
  limit: number,
): string[] {
  const entries = new Map<string, { matched: Set<RegExp>; position: number }>()
  for (const { id, text } of rows) {
    for (const matcher of matchers) {
      const position = text.search(matcher)
      if (position < 0) continue
      const entry = entries.get(id) ?? { matched: new Set(), position }
      entry.matched.add(matcher)
      entry.position = Math.min(entry.position, position)
      entries.set(id, entry)
    }
  }
  return [...entries]
    .sort(([, a], [, b]) => b.matched.size - a.matched.size || a.position - b.position)
    .slice(0, limit)
    .map(([id]) => id)
}

function escapeRegex(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
}
