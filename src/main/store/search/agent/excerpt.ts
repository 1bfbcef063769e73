import type { Word } from './words.ts'

/** Within this length the words count as meeting. */
const WINDOW_LENGTH = 800
/** Shows what was said around them. */
const MARGIN = 200
/** Short enough that twenty of them fit into one question. */
const EXCERPT_LENGTH = MARGIN + WINDOW_LENGTH + MARGIN

/** Of a long turn, the part in which most of the words meet, as it was said. */
export function excerptOf(text: string, words: readonly Word[]): string {
  if (text.length <= EXCERPT_LENGTH) return text
  let best = { start: 0, count: 0 }
  for (let start = 0; start < text.length; start += MARGIN) {
    const part = text.slice(start, start + WINDOW_LENGTH)
    const count = words.filter(({ isIn }) => isIn(part)).length
    if (count > best.count) best = { start, count }
  }
  const from = Math.max(0, best.start - MARGIN)
  const excerpt = text.slice(from, from + EXCERPT_LENGTH)
  const begun = from > 0 ? excerpt.replace(/^\S*\s+/, '') : excerpt
  return from + EXCERPT_LENGTH < text.length ? begun.replace(/\s+\S*$/, '') : begun
}
