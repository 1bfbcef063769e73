import { addDays, startOfWeekMonday } from '../../../../shared/localDays.ts'
import { formatDate } from '../../../../shared/meetings/meetingDate.ts'
import { STOPWORDS } from '../text/stopwords.ts'
import * as say from '../text/timeWords.ts'
import { tokenize } from '../text/tokenize.ts'

export interface NamedTime {
  /** Local calendar dates as "YYYY-MM-DD"; both days belong to the range. */
  range: { from: string; to: string } | 'latest meeting'
  /** All that names a time in the question. */
  words: string
  /** How it is spoken of later. «Вчера» is another day by then, and few say the year of a month. */
  name: string
}

/** What the patterns below tell apart in the words that they find, by the names of their groups. */
type Parts = Record<string, string | undefined>

/** When a question names several times, the first in this order sets the range. */
const TIMES: [words: string, rangeOf: (today: Date, parts: Parts) => NamedTime['range']][] = [
  ['сегодня…|today', (today) => days(today, 0, 0)],
  ['позавчера…|day before yesterday', (today) => days(today, -2, -2)],
  ['вчера…|yesterday', (today) => days(today, -1, -1)],
  [`(?:${say.COUNT} )?(?:день|day|${say.UNIT}) (?:назад|ago)`, ago],
  [`last ${say.COUNT} ${say.UNIT}`, lately],
  [`(?:за|последн…|итог…|the last|past|of the) (?:${say.COUNT} )?${say.UNIT}`, lately],
  [`(?:прошл…|той|last) ${say.UNIT}`, ago],
  [`(?:эт…|this) ${say.UNIT}`, (today, parts) => ago(today, { ...parts, count: '0' })],
  // What lies ahead was planned shortly before.
  ['(?<day>следующ… недел…|next week)', (today) => days(startOfWeekMonday(today), -7, 6)],
  [`(?<dates>${say.DATE}(?:(?: по | ?[–—-] ?)${say.DATE})?)`, datesInNumbers],
  ['(?<dates>20\\d\\d-\\d\\d-\\d\\d)', (_, { dates = '' }) => ({ from: dates, to: dates })],
  [`${say.ALONE}${say.DAY} (?:of )?${say.MONTH_OF_DAY}(?:,? ${say.YEAR})?`, dayMonthYear],
  [`${say.MONTH_OF_DAY} (?:the )?${say.DAY}(?:,? ${say.YEAR})?`, dayMonthYear],
  [`${say.DAY} числа|on the (?=\\d+[a-z])${say.DAY}`, dayMonthYear],
  // «Тестовая среда» is no Wednesday.
  [`во? (?:прошл… |эт… )?(?<day>${say.WEEKDAY})`, latestWeekday],
  [`${say.ALONE}(?:last )?(?<day>${say.ENGLISH_WEEKDAY})`, latestWeekday],
  [`${say.PREPOSITION}${say.MONTH}(?:,? ${say.YEAR})?`, dayMonthYear],
  [
    `(?:in|of|(?<preposition>for)|from|since|last|this|our|the) (?<month>may)(?:,? ${say.YEAR})?`,
    dayMonthYear,
  ],
  [say.YEAR, dayMonthYear],
  ['последн… (?:встреч|созвон|звон)…|(?:last|latest) (?:meeting|call)', () => 'latest meeting'],
]

export function findTime(question: string, today: Date): NamedTime | undefined {
  const asked = question.toLowerCase()
  const times = looksAhead(asked) ? TIMES.filter(([, read]) => read !== latestWeekday) : TIMES
  const found = times.flatMap(([source, rangeOf]) =>
    [...asked.matchAll(wholeWords(source))].map(({ 0: words, groups: parts = {} }) => {
      const name = [parts.day, parts.dates, parts.month ?? parts.year].join(' ')
      const isAhead = parts.preposition ? parts.preposition !== 'за' : !looksBack(asked)
      // Nothing was said yet in a time to come, and few plan more than five months ahead.
      const lastStart = formatDate(addDays(today, isAhead ? 150 : 0))
      const range = rangeOf(today, parts)
      const isLastYears = typeof range === 'object' && range.from > lastStart
      return { range: isLastYears ? rangeOf(addDays(today, -365), parts) : range, words, name }
    }),
  )
  return found[0] && { ...found[0], words: found.map(({ words }) => words).join(' ') }
}

/** As «Что у нас в пятницу?» does, but neither «Что решили в пятницу?» nor «Ретро в пятницу». */
function looksAhead(question: string): boolean {
  const [first = ''] = tokenize(question.replace(/^(?:\p{L}+[!,] )+/u, ''))
  return STOPWORDS.has(first) && !looksBack(question)
}

const looksBack = (question: string) => wholeWords(say.LOOKING_BACK).test(question)

/** Within a word or a number nothing names a time: neither in «самая» nor in «смартфон». */
function wholeWords(source: string): RegExp {
  const words = source.replaceAll('…', '\\p{L}*')
  return new RegExp(`(?<![\\p{L}\\p{N}]|\\d[.,])(?:${words})(?![\\p{L}\\p{N}]|[.,]\\d)`, 'gu')
}

export function days(day: Date, first: number, last: number) {
  return { from: formatDate(addDays(day, first)), to: formatDate(addDays(day, last)) }
}

function monthOf(year: number, month: number) {
  return { from: formatDate(new Date(year, month)), to: formatDate(new Date(year, month + 1, 0)) }
}

const countOf = ({ count = '1' }: Parts) => say.NUMBERS[count] ?? Number(count)

/** «2 дня назад» was a day, «неделю назад» and «на прошлой неделе» a whole week. */
function ago(today: Date, parts: Parts) {
  const count = countOf(parts)
  if (parts.months) return monthOf(today.getFullYear(), today.getMonth() - count)
  if (parts.weeks) return days(startOfWeekMonday(today), -7 * count, -7 * count + 6)
  return days(today, -count, -count)
}

function lately(today: Date, parts: Parts) {
  const length = parts.months ? 30 : parts.weeks ? 7 : 1
  return days(today, -length * countOf(parts), 0)
}

/** Without a year or a month the latest such day: in January, «28 декабря» is last year's. */
function dayMonthYear(today: Date, { day, month, year }: Parts) {
  const thisYear = today.getFullYear()
  const inYear = year ? Number(year) || thisYear - 1 : thisYear
  if (!day && !month) return { from: `${inYear}-01-01`, to: `${inYear}-12-31` }
  const inMonth = month ? say.MONTHS.split('|').indexOf(month) % 12 : today.getMonth()
  if (!day) return monthOf(inYear, inMonth)
  const date = new Date(inYear, inMonth, Number(day))
  if (!year && date > today) date.setMonth(inMonth - (month ? 12 : 1))
  return days(date, 0, 0)
}

function latestWeekday(today: Date, { day = '' }: Parts) {
  const weekday = `${say.WEEKDAY}|${say.ENGLISH_WEEKDAY}`.split('|').indexOf(day) % 7
  const daysAgo = ((today.getDay() - weekday + 6) % 7) + 1
  return days(today, -daysAgo, -daysAgo)
}

/** Without a year they are of this one, and «с 20.12 по 10.01» ends in the next. */
function datesInNumbers(today: Date, { dates = '' }: Parts) {
  const [first = '', last = first] = dates.split(/[^\d.]+/)
  const thisYear = today.getFullYear()
  const from = dateIn(thisYear, first)
  const to = dateIn(thisYear, last)
  return { from, to: to < from ? dateIn(thisYear + 1, last) : to }
}

function dateIn(inYear: number, date: string): string {
  const [day, month = 1, year = inYear] = date.split('.').map(Number)
  return formatDate(new Date(year < 100 ? 2000 + year : year, month - 1, day))
}
