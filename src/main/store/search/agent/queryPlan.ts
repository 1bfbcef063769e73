import { ASKING, VAGUE } from '../text/questionWords.ts'
import { contentStems, tokenize } from '../text/tokenize.ts'
import { days, findTime, type NamedTime } from './dateRange.ts'

export interface QueryPlan {
  /** Stems of what is asked about, each once. */
  terms: string[]
  /** Quoted spans, then Latin acronyms, as they were written. */
  phrases: string[]
  /** When something was, or what time it is of: «смета за ноябрь» may be spoken of later. */
  time?: { range: NamedTime['range']; terms: string[] }
}

const QUOTED_SPAN = /"[^"]+"|«[^»]+»/g
/** Also «1:1», as many call a talk of two. */
const ACRONYM = /\b(?:[A-Z][A-Z0-9](?:[A-Z0-9/-]*[A-Z0-9])?|\d:\d)\b/g

/** Reads a question as words to look for, and the time that it names. */
export function buildQueryPlan(question: string, today: Date): QueryPlan {
  const quoted = (question.match(QUOTED_SPAN) ?? []).map((span) => span.slice(1, -1).trim())
  const unquoted = question.replace(QUOTED_SPAN, ' ')
  const phrases = [...quoted.filter(Boolean), ...(unquoted.match(ACRONYM) ?? [])]

  const named = findTime(question, today)
  const ofTime = tokenize(named?.words ?? '')
  const tokens = tokenize(unquoted.replace(ACRONYM, ' ')).filter((token) => !ofTime.includes(token))
  const stems = [...new Set(contentStems(tokens))]
  const terms = stems.filter((stem) => !ASKING.has(stem))
  const plan = { terms, phrases }

  if (named) {
    return { ...plan, time: { range: named.range, terms: contentStems(tokenize(named.name)) } }
  }
  if (phrases.length > 0 || !terms.every((stem) => VAGUE.has(stem))) return plan
  // «Что нового?» names nothing, and so asks for the latest meetings.
  if (stems.length > 0) return { ...plan, time: { range: days(today, -30, 0), terms: [] } }
  // "What about The Who?" has but stop words. So the last two are looked for together, and each alone.
  return { ...plan, phrases: [tokens.slice(-2).join(' '), ...tokens].filter(Boolean) }
}
