/** About three lines of a result. */
const EXCERPT_LENGTH = 260
const LEAD_IN = 80
/** The most letters that an ending takes off a word, and the fewest that it leaves. */
const ENDING = 3
const ROOT = 3

/** As the search finds it: in whatever case, and with «е» or «ё». */
const literal = (term: string) => new RegExp(inEitherSpelling(RegExp.escape(term)), 'giu')
const inEitherSpelling = (pattern: string) => pattern.replace(/[её]/giu, '[её]')

export interface Piece {
  text: string
  start: number
  marked: boolean
}

/** Cuts `text` into the occurrences of `term`, in whatever case, and what lies between them. */
export function highlight(text: string, term: string): Piece[] {
  const pieces: Piece[] = []
  let start = 0
  function takeUpTo(end: number, marked: boolean) {
    if (end > start) pieces.push({ text: text.slice(start, end), start, marked })
    start = end
  }
  for (const match of term ? text.matchAll(literal(term)) : []) {
    takeUpTo(match.index, false)
    takeUpTo(match.index + match[0].length, true)
  }
  takeUpTo(text.length, false)
  return pieces
}

/** The search also finds words in other forms, so failing the text itself their roots will do. */
function firstMatch(text: string, term: string): number {
  const roots = (term.match(/[\p{L}\p{N}]+/gu) ?? []).map((word) =>
    inEitherSpelling(word.slice(0, Math.max(ROOT, word.length - ENDING))),
  )
  const longest = roots.toSorted((one, other) => other.length - one.length)[0] ?? ''
  const loosely = [roots.join('\\p{L}*[^\\p{L}\\p{N}]+'), longest].map(
    (pattern) => new RegExp(`(?<!\\p{L})${pattern}`, 'iu'),
  )
  for (const pattern of [literal(term), ...loosely]) {
    const index = text.search(pattern)
    if (index >= 0) return index
  }
  return 0
}

/** A few lines around the first match. A fragment can be the whole text of a meeting. */
export function excerpt(text: string, term: string): string {
  if (text.length <= EXCERPT_LENGTH) return text
  const at = firstMatch(text, term)
  const matchEnd = at + term.length
  const start = Math.max(0, at - LEAD_IN)
  const end = Math.max(start + EXCERPT_LENGTH, matchEnd + LEAD_IN)

  const before = text.slice(start, at)
  const after = text.slice(matchEnd, end)
  return [
    start > 0 ? `…${before.replace(/^\S*\s+/, '')}` : before,
    text.slice(at, matchEnd),
    end < text.length ? `${after.replace(/\s+\S*$/, '')}…` : after,
  ].join('')
}
