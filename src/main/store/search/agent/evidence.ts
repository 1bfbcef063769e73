import { STOPWORDS } from '../text/stopwords.ts'
import { type LexicalMatcher, wordsIn } from './lexicalMatch.ts'

const IN_TEXT = 1
/** In the meeting's title or the speaker's name. A line that says the word itself counts more. */
const IN_HEADING = 0.4
/** A question that names a day is about that day, unless a line holds two more of its words. */
export const ON_DAY = 1.5
/** «Что обсуждали с юристом?» is about the lawyer, and hardly about what else was discussed. */
const ABOUT_TALKING = 0.1
const TALKING =
  /^(?:обсу|говор|сказа|расска|реш(?:а|и|ен)|discuss|sai|talk|tell|told|decid|happen|speak|spoke)/

/** Which words of a question a passage fits, and how much each counts. */
export function evidenceIn(
  text: string,
  heading: string,
  words: readonly LexicalMatcher[],
  names: readonly LexicalMatcher[],
): Record<string, number> {
  const weightOf = (word: string) =>
    STOPWORDS.has(word) || TALKING.test(word) ? ABOUT_TALKING : IN_TEXT
  return Object.fromEntries([
    ...wordsIn(text, words).map((word) => [word, weightOf(word)]),
    ...wordsIn(heading, [...words, ...names]).map((word) => [
      `heading: ${word}`,
      weightOf(word) * IN_HEADING,
    ]),
  ])
}
