import { contentStems, stemToken, tokenize } from '../text/tokenize.ts'
import { type DateRange, extractDateRange } from './dateRange.ts'

export interface QueryPlan {
  /** Stems of the content words, each once. */
  terms: string[]
  /** Likewise of the words that name a participant, who is spoken to in many a meeting. */
  names: string[]
  /** Quoted spans, then Latin acronyms, as they were written. */
  phrases: string[]
  /** Hints that lift a meeting in the ranking; they never exclude one. */
  filters: { tags?: string[]; participants?: string[]; dateRange?: DateRange }
}

export interface KnownParticipant {
  id: string
  nameLc: string
  nameStem: string
}

/** What the question's project holds, so that a word can be read as a tag or a person. */
export interface QueryPlanContext {
  knownTags: ReadonlySet<string>
  knownParticipants: readonly KnownParticipant[]
  today: Date
  hasMeetingIn(range: DateRange): boolean
}

const QUOTED_SPAN = /"[^"]+"|«[^»]+»/g
/** Also «1:1», as many call a talk of two. */
const ACRONYM = /\b(?:[A-Z][A-Z0-9](?:[A-Z0-9/-]*[A-Z0-9])?|\d:\d)\b/g

/** Reads a question as phrases, hints and the search terms that remain. */
export function buildQueryPlan(question: string, context: QueryPlanContext): QueryPlan {
  const { phrases, residue } = extractPhrasesAndAcronyms(question)
  const dates = extractDateRange(question, context.today)
  const isRecorded = dates.range && context.hasMeetingIn(dates.range)
  const unsaid = [...dates.relative, ...(isRecorded ? dates.calendar : [])]
  const tokens = tokenize(unsaid.reduce((text, words) => text.replace(words, ' '), residue))
  const tags = claimTokens(tokens, tagFinder(context.knownTags))
  const participants = claimTokens(tags.rest, (token) =>
    findParticipant(token, context.knownParticipants),
  )

  const filters: QueryPlan['filters'] = {}
  if (tags.named.length > 0) filters.tags = tags.named
  if (participants.named.length > 0) filters.participants = participants.named
  if (dates.range) filters.dateRange = dates.range
  const names = tags.rest.filter((token) => !participants.rest.includes(token))
  const terms = tokens.filter((token) => !names.includes(token))
  return { terms: distinctStems(terms), names: distinctStems(names), phrases, filters }
}

const distinctStems = (tokens: readonly string[]) => [...new Set(contentStems(tokens))]

function extractPhrasesAndAcronyms(question: string) {
  const quoted = (question.match(QUOTED_SPAN) ?? []).map((span) => span.slice(1, -1).trim())
  const unquoted = question.replace(QUOTED_SPAN, ' ')
  return {
    phrases: [...quoted.filter(Boolean), ...(unquoted.match(ACRONYM) ?? [])],
    residue: unquoted.replace(ACRONYM, ' '),
  }
}

/** What the tokens name according to `find`, each once, and the tokens that name nothing. */
function claimTokens(tokens: readonly string[], find: (token: string) => string | undefined) {
  const named = new Set<string>()
  const rest: string[] = []
  for (const token of tokens) {
    const name = find(token)
    if (name === undefined) rest.push(token)
    else named.add(name)
  }
  return { named: [...named], rest }
}

function tagFinder(knownTags: ReadonlySet<string>) {
  const tagsByStem = new Map([...knownTags].map((tag) => [stemToken(tag), tag]))
  return (token: string) => (knownTags.has(token) ? token : tagsByStem.get(stemToken(token)))
}

function findParticipant(token: string, known: readonly KnownParticipant[]): string | undefined {
  const stem = stemToken(token)
  const trunk = withoutCase(token)
  return known.find(
    ({ nameLc, nameStem }) =>
      nameLc.split(/\s+/).includes(token) ||
      nameStem.split(/\s+/).includes(stem) ||
      withoutCase(nameLc.split(/\s+/, 1)[0] ?? '') === trunk,
  )?.id
}

/** The stems of «Анна» and «Анной», of «Сергей» and «Сергеем», or of «Павел» and «Павлом», differ. */
function withoutCase(firstName: string): string {
  const trunks: Record<string, string> = { павел: 'павл', лев: 'льв' }
  return trunks[firstName] ?? firstName.replace(/(?<=..)(?:о[йм]|[её]м|[аеийуыьюя])$/, '')
}
