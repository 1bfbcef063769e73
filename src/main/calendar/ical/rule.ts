import { RRuleTemporal } from 'rrule-temporal'
import { DAY_MS } from '../../../shared/time.ts'
import { type IcsDateValue, parseIcsDateToken } from './values.ts'

// The expander cannot be interrupted, so these three bound how long one rule can hold the thread.
const MAX_RULE_LENGTH = 4096
const MAX_TIMES_OF_DAY = 24
const MAX_CANDIDATES = 10_000

const FREQUENCIES = /^(YEARLY|MONTHLY|WEEKLY|DAILY)$/

/**
 * A recurrence rule on the wall clock of its series. It is never told a zone, so a weekly 10:00
 * stays 10:00 across a clock change.
 */
interface Rule {
  /** Left to the caller, who knows which zone to read it in. */
  until?: IcsDateValue
  /** Any of its starts is found quickly, however long ago the first one was. */
  isQuick: boolean
  /** The starts from `from` to `to`, both included, in order. Throws when that is too much work. */
  between(from: number, to: number): number[]
}

/** Throws for a rule that is malformed or repeats more often than a calendar can show. */
export function readRule(text: string, firstStart: number): Rule {
  if (text.length > MAX_RULE_LENGTH) throw new RangeError('overlong rule')
  const parts = partsOf(text)
  const until = parts.get('UNTIL')
  parts.delete('UNTIL')
  if (!isUsable(parts)) throw new RangeError('unusable rule')
  const count = Number(parts.get('COUNT') ?? Infinity)
  const isQuick = count <= MAX_CANDIDATES || /^(YEARLY|MONTHLY)$/.test(parts.get('FREQ') ?? '')

  const isInOldWeek = parts.has('BYWEEKNO') && belongsToLastYear(firstStart)
  if (isInOldWeek) parts.delete('COUNT')
  const origin = isInOldWeek ? firstStart - 7 * DAY_MS : firstStart
  const rule = new RRuleTemporal({
    rruleString: `DTSTART:${toIcsUtc(origin)}\nRRULE:${[...parts].map((part) => part.join('=')).join(';')}`,
    maxCandidateEvaluations: MAX_CANDIDATES,
  })
  const list = (from: number, to: number) =>
    rule.between(new Date(from), new Date(to), true).map((start) => start.epochMilliseconds)

  return {
    until: until ? parseIcsDateToken(until) : undefined,
    isQuick,
    between(from, to) {
      if (from > to) return []
      if (!isInOldWeek) return list(from, to)
      const starts = list(firstStart, to).slice(0, count)
      return starts.filter((start) => start >= from)
    },
  }
}

/**
 * The first days of January can lie in the last week of the year before. The expander looks for a
 * numbered week from the year of the first start on, and so would miss that one.
 */
function belongsToLastYear(time: number): boolean {
  const date = new Date(time)
  const thursday = new Date(time + (4 - (date.getUTCDay() || 7)) * DAY_MS)
  return thursday.getUTCFullYear() < date.getUTCFullYear()
}

/** "20260610T090000Z" */
export function toIcsUtc(time: number | string): string {
  return new Date(time).toISOString().replace(/[-:]|\.\d{3}/g, '')
}

// With white space left in, the expander would read what follows it as further properties.
function partsOf(text: string): Map<string, string> {
  const parts = text.replace(/\s/g, '').toUpperCase().split(';').filter(Boolean)
  return new Map(
    parts.map((part) => {
      const [name = '', value = ''] = part.split('=')
      return [name, value]
    }),
  )
}

function isUsable(parts: Map<string, string>): boolean {
  const choices = (name: string) => new Set(parts.get(name)?.split(',')).size || 1
  return (
    FREQUENCIES.test(parts.get('FREQ') ?? '') &&
    /^0*[1-9]\d*$/.test(parts.get('INTERVAL') ?? '1') &&
    /^\d+$/.test(parts.get('COUNT') ?? '0') &&
    choices('BYHOUR') * choices('BYMINUTE') * choices('BYSECOND') <= MAX_TIMES_OF_DAY
  )
}
