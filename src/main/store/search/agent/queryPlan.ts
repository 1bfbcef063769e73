import { contentStems, tokenize } from '../text/tokenize.ts'
import {
  type DateRange,
  extractDateRange,
  latestDays,
  SPOKEN_THEN,
  WHAT_IS_NEW,
} from './dateRange.ts'

export interface QueryPlan {
  /** Stems of the content words, each once. */
  terms: string[]
  /** Quoted spans, then Latin acronyms, as they were written. */
  phrases: string[]
  /** Who is named beside that. First names are no terms, as people are spoken to in many a meeting. */
  participants: KnownParticipant[]
  dateRange?: DateRange
  /**
   * Those of the terms that name the time, if the question may be about a thing of that time, such as
   * «акт за октябрь», and not about what was said then. "Last week's report" has none.
   */
  times?: string[]
}

/** Somebody who has spoken: the full name in lower case, and the stem of the first one. */
export interface KnownParticipant {
  nameLc: string
  nameStem: string
}

/** What the question's project holds, so that a word can be read as a person or a date. */
export interface QueryPlanContext {
  knownParticipants: readonly KnownParticipant[]
  today: Date
  hasMeetingIn(range: DateRange): boolean
}

const QUOTED_SPAN = /"[^"]+"|«[^»]+»/g
/** Also «1:1», as many call a talk of two. */
const ACRONYM = /\b(?:[A-Z][A-Z0-9](?:[A-Z0-9/-]*[A-Z0-9])?|\d:\d)\b/g

/**
 * The stems of «Привет! Подскажи итоги встречи», which are no terms beside others. Many a meeting ends
 * with «До следующей встречи!», and many a summary begins with «Итоги».
 */
const TALKING =
  /^(?:обсу|говор|сказа|расска|встреч|следующ|итог|саммар|summar|здравств|(?:привет|подскаж|подвед|напиш|напомн|пожалуйст|hi|hello|pleas|discuss|meet|next|recap|said?|talk|tell|told|write)$)/
const isTopic = (stem: string) => !TALKING.test(stem)

const SUCH = /^так(?:ой|ая|ое|ие)$/
const WHO_IS = /(?<!\p{L})кто (?:\p{L}+ )?так(?:ой|ая|ие)(?!\p{L})/iu

/** Reads a question as phrases, hints and the search terms that remain. */
export function buildQueryPlan(question: string, context: QueryPlanContext): QueryPlan {
  const { phrases, residue } = extractPhrasesAndAcronyms(question)
  const dates = extractDateRange(question, context.today)
  const isRecorded = dates.range && context.hasMeetingIn(dates.range)
  const unsaid = [...dates.relative, WHAT_IS_NEW, ...(isRecorded ? dates.calendar : [])]
  const tokens = tokenize(unsaid.reduce((text, words) => text.replace(words, ' '), residue))
  const named = (token: string) => findParticipant(token, context.knownParticipants)
  const participants = [...new Set(tokens.flatMap((token) => named(token) ?? []))]
  const others = tokens.filter((token) => !named(token))
  const things = contentStems(others.filter((token) => !SUCH.test(token)))
  // «Что это такое?» has no other word.
  const isAnythingNamed = things.length + phrases.length + participants.length > 0
  const words = isAnythingNamed ? things : contentStems(others)
  // «Что нового?» asks for the latest meetings, and «Что нового по Альфе?» only for what was said of it.
  const isAboutAll = !words.some(isTopic) && phrases.length + participants.length === 0
  const latest =
    isAboutAll && question.search(WHAT_IS_NEW) >= 0 ? latestDays(context.today) : undefined
  const dateRange = dates.range ?? latest
  const names = participants.map(({ nameStem }) => nameStem)
  const isHinted = participants.length > 0 || dateRange !== undefined
  const terms = termsIn(words, phrases, names, isHinted)
  // «Почему отказали Орлову?» and «Кто такой Орлов?» are told by others, who say the surname.
  const surnames = tokens.filter((token) => named(token) && !isFirstName(token, named(token)))
  if (words.length === 0 || words.some(isTopic)) terms.push(...contentStems(surnames))
  // Also if the question goes on: «…и чем он занимается?»
  if (WHO_IS.test(question)) terms.push(...names)
  const isOfTime =
    dateRange?.from !== dateRange?.to &&
    (words.some(isTopic) || phrases.length > 0) &&
    question.search(SPOKEN_THEN) < 0
  const times = isOfTime ? contentStems(tokenize(namesIn(question, dates.calendar))) : undefined
  terms.push(...(times ?? []))
  // «What about The Who?» has but stop words.
  if (terms.length === 0 && phrases.length === 0 && !isHinted)
    phrases.push(tokens.slice(-2).join(' '), ...tokens)
  return { terms: [...new Set(terms)], phrases, participants, dateRange, times }
}

/** The months and years of a question. «Октябрьский акт» is also «акт за октябрь». */
function namesIn(question: string, calendar: readonly RegExp[]): string {
  const names = calendar.flatMap((pattern) => question.match(pattern) ?? [])
  return names.map((name) => name.replace(/(?:ов|[йь])?ск\p{L}+$/u, '')).join(' ')
}

function termsIn(words: string[], phrases: string[], names: string[], isHinted: boolean) {
  const topic = words.filter(isTopic)
  // «Что нового по проекту Альфа?» asks for no other project.
  const named = topic.filter((stem) => !/^(?:проект|project)$/.test(stem))
  if (named.length + phrases.length > 0) return named
  if (topic.length > 0) return topic
  // «Что с Анной?» asks for what was said of her, and «что сказала Анна?» for her own words.
  if (words.length === 0) return names
  return isHinted ? [] : words
}

function extractPhrasesAndAcronyms(question: string) {
  const quoted = (question.match(QUOTED_SPAN) ?? []).map((span) => span.slice(1, -1).trim())
  const unquoted = question.replace(QUOTED_SPAN, ' ')
  return {
    phrases: [...quoted.filter(Boolean), ...(unquoted.match(ACRONYM) ?? [])],
    residue: unquoted.replace(ACRONYM, ' '),
  }
}

function findParticipant(token: string, known: readonly KnownParticipant[]) {
  const trunk = withoutCase(token)
  return known.find(({ nameLc }) => nameLc.split(/\s+/).some((name) => withoutCase(name) === trunk))
}

const isFirstName = (token: string, person?: KnownParticipant) =>
  withoutCase(person?.nameLc.split(/\s+/)[0] ?? '') === withoutCase(token)

/** The stems of «Анна» and «Анной», of «Сергей» and «Сергеем», or of «Павел» and «Павлом», differ. */
function withoutCase(name: string): string {
  const trunks: Record<string, string> = { павел: 'павл', лев: 'льв' }
  return trunks[name] ?? name.replace(/(?<=..)(?:о[йм]|[её]м|[аеийуыьюя])$/, '')
}
