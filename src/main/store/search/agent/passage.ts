import type { LexicalMatcher } from './lexicalMatch.ts'

/** Short enough that the passages of twenty turns fit into one question. */
const PASSAGE_LENGTH = 1200
/** Within this length the words count as meeting. What remains shows what was said around them. */
const MEETING_LENGTH = 800

interface Place {
  at: number
  matcher: LexicalMatcher
}

/** Of a long turn, the part in which most of the matchers meet, word for word. */
export function passageOf(text: string, matchers: readonly LexicalMatcher[]): string {
  if (text.length <= PASSAGE_LENGTH) return text
  const [first, last] = densestPlaces(matchers.flatMap((matcher) => placesOf(text, matcher)))
  const middle = Math.round((first + last) / 2)
  const start = Math.min(Math.max(0, middle - PASSAGE_LENGTH / 2), text.length - PASSAGE_LENGTH)
  return wholeWords(text, start, start + PASSAGE_LENGTH)
}

function placesOf(text: string, matcher: LexicalMatcher): Place[] {
  const places: Place[] = []
  for (let at = matcher.find(text); at >= 0; at = matcher.find(text, at + 1))
    places.push({ at, matcher })
  return places
}

/** The first and last position of the group with the most different matchers, then the most words. */
function densestPlaces(places: Place[]): [first: number, last: number] {
  places.sort((a, b) => a.at - b.at)
  let best = { first: 0, last: 0, different: 0, words: 0 }
  let end = 0
  for (const [begin, { at: first }] of places.entries()) {
    while (end < places.length && (places[end]?.at ?? 0) <= first + MEETING_LENGTH) end += 1
    const group = places.slice(begin, end)
    const different = new Set(group.map(({ matcher }) => matcher)).size
    const words = group.length
    if (different < best.different || (different === best.different && words <= best.words))
      continue
    best = { first, last: group.at(-1)?.at ?? first, different, words }
  }
  return [best.first, best.last]
}

function wholeWords(text: string, start: number, end: number): string {
  const cutsWord = (at: number) => /^\S\S$/.test(text.slice(at - 1, at + 1))
  const passage = text.slice(start, end)
  const begun = cutsWord(start) ? passage.replace(/^\S+\s+/, '') : passage
  return (cutsWord(end) ? begun.replace(/\s+\S+$/, '') : begun).trim()
}
