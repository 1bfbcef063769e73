import { addDays, startOfWeekMonday } from '../../../../shared/localDays.ts'
import { formatDate } from '../../../../shared/meetings/meetingDate.ts'
import { STOPWORDS } from '../text/stopwords.ts'
import * as say from '../text/timeWords.ts'
import { tokenize } from '../text/tokenize.ts'

/** Local calendar dates as "YYYY-MM-DD"; both days belong to the range. */
interface DateRange {
  from: string
  to: string
}

export interface NamedTime {
  range: DateRange | 'latest meeting'
  /** All that names a time in the question. */
  words: string
  /** How it is spoken of later. «Вчера» is another day by then, and few say the year of a month. */
  name: string
}

/** What the patterns below tell apart in the words that they find. */
type Parts = Partial<Record<'count' | 'unit' | 'day' | 'month' | 'year' | 'date' | 'until', string>>

/** When a question names several times, the first in this order sets the range. */
const TIMES: [words: string, rangeOf: (today: Date, parts: Parts) => NamedTime['range']][] = [
  ['сегодня(?:шн\\p{L}+)?|today', (today) => days(today, 0, 0)],
  ['позавчера(?:шн\\p{L}+)?|day before yesterday', (today) => days(today, -2, -2)],
  ['вчера(?:шн\\p{L}+)?|yesterday', (today) => days(today, -1, -1)],
  [`(?:${say.COUNT} )?${say.UNIT} (?:назад|ago)`, ago],
  [
    `(?<=(?:за|последн\\p{L}+|итог\\p{L}*|the last|past|of the) )(?:${say.COUNT} ${say.UNIT}|(?<unit>${say.PERIOD}))`,
    lately,
  ],
  [`last ${say.COUNT} ${say.UNIT}`, lately],
  ['(?:прошл\\p{L}+|той) недел\\p{L}+|last week', (today) => weeks(today, -1, -1)],
  ['эт\\p{L}+ недел\\p{L}+|this week', (today) => weeks(today, 0, 0)],
  // What lies ahead was planned shortly before.
  ['(?<day>следующ\\p{L}+ недел\\p{L}+|next week)', (today) => weeks(today, -1, 0)],
  ['прошл\\p{L}+ месяц\\p{L}*|last month', (today) => months(today, -1, -1)],
  ['эт\\p{L}+ месяц\\p{L}*|this month', (today) => months(today, 0, 0)],
  [`(?<date>${say.DATE})(?:(?: по | ?[–—-] ?)(?<until>${say.DATE}))?`, datesInNumbers],
  ['(?<date>20\\d\\d-\\d\\d-\\d\\d)', (_, { date = '' }) => ({ from: date, to: date })],
  [`${say.ALONE}${say.DAY} (?:of )?(?<month>${say.MONTH_OF_DAY})(?:,? ${say.YEAR})?`, latestDay],
  [`(?<month>${say.MONTH_OF_DAY}) (?:the )?${say.DAY}(?:,? ${say.YEAR})?`, latestDay],
  [`${say.DAY} числа|on the (?=\\d+[a-z])${say.DAY}`, latestDay],
  // «Тестовая среда» is no Wednesday.
  [`во? (?:прошл\\p{L}+ |эт\\p{L}+ )?(?<day>${say.WEEKDAY})`, latestWeekday],
  [`${say.ALONE}(?:last )?(?<day>${say.ENGLISH_WEEKDAY})`, latestWeekday],
  [
    `(?<month>${say.MONTH}|${say.MAY})(?:,? ${say.YEAR})?`,
    (today, parts) => months(monthOf(today, parts), 0, 0),
  ],
  [say.YEAR, (today, parts) => months(new Date(yearOf(today, parts), 0), 0, 11)],
  [
    'последн\\p{L}+ (?:встреч|созвон|звон)\\p{L}*|(?:last|latest) (?:meeting|call)',
    () => 'latest meeting',
  ],
]

export function findTime(question: string, today: Date): NamedTime | undefined {
  const times = looksAhead(question) ? TIMES.filter(([, read]) => read !== latestWeekday) : TIMES
  const found = times.flatMap(([words, rangeOf]) =>
    [...question.matchAll(wholeWords(words))].map((match) => ({ match, rangeOf })),
  )
  const [first] = found
  if (!first) return undefined
  const parts: Parts = first.match.groups ?? {}
  return {
    range: first.rangeOf(today, parts),
    words: found.map(({ match }) => match[0]).join(' '),
    name: [parts.day, parts.date, parts.month ?? parts.year].join(' '),
  }
}

/** As «Что у нас в пятницу?» does, but neither «Что решили в пятницу?» nor «Ретро в пятницу». */
function looksAhead(question: string): boolean {
  const [first = ''] = tokenize(question.replace(/^(?:\p{L}+[!,] )+/u, ''))
  return STOPWORDS.has(first) && !wholeWords(say.LOOKING_BACK).test(question)
}

/** Within a word or a number nothing names a time: neither in «самая» nor in «смартфон». */
function wholeWords(source: string): RegExp {
  return new RegExp(`(?<![\\p{L}\\p{N}]|\\d[.,])(?:${source})(?![\\p{L}\\p{N}]|[.,]\\d)`, 'giu')
}

export function days(day: Date, first: number, last: number): DateRange {
  return { from: formatDate(addDays(day, first)), to: formatDate(addDays(day, last)) }
}

function weeks(day: Date, first: number, last: number): DateRange {
  return days(startOfWeekMonday(day), 7 * first, 7 * last + 6)
}

function months(day: Date, first: number, last: number): DateRange {
  const startOf = (month: number) => new Date(day.getFullYear(), day.getMonth() + month, 1)
  return { from: formatDate(startOf(first)), to: formatDate(addDays(startOf(last + 1), -1)) }
}

/** The place of a name in one of the lists above, or -1. */
function placeIn(names: string, name = ''): number {
  const start = name.slice(0, 3).toLowerCase()
  return names.split(',').findIndex((starts) => starts.split(' ').includes(start))
}

const sizeOf = (name = '') => Number(name) || (say.SIZES[name.slice(0, 2).toLowerCase()] ?? 1)

const daysIn = ({ count, unit }: Parts) => sizeOf(count) * sizeOf(unit)

function lately(today: Date, parts: Parts): DateRange {
  return days(today, -daysIn(parts), 0)
}

/** «2 дня назад» was a day, and «неделю назад» a week. */
function ago(today: Date, parts: Parts): DateRange {
  const rangeOf = sizeOf(parts.unit) === 1 ? days : weeks
  return rangeOf(addDays(today, -daysIn(parts)), 0, 0)
}

const yearOf = (today: Date, { year }: Parts) =>
  year ? Number(year) || today.getFullYear() - 1 : today.getFullYear()

const monthOf = (today: Date, parts: Parts) =>
  new Date(yearOf(today, parts), parts.month ? placeIn(say.MONTHS, parts.month) : today.getMonth())

/** Without a year or a month the latest such day: in January, «28 декабря» is last year's. */
function latestDay(today: Date, parts: Parts): DateRange {
  const day = addDays(monthOf(today, parts), Number(parts.day) - 1)
  if (!parts.year && day > today) day.setMonth(day.getMonth() - (parts.month ? 12 : 1))
  return days(day, 0, 0)
}

function latestWeekday(today: Date, { day }: Parts): DateRange {
  const daysAgo = ((today.getDay() - placeIn(say.WEEKDAYS, day) + 6) % 7) + 1
  return days(today, -daysAgo, -daysAgo)
}

/** Without a year they are of this one. */
function datesInNumbers(today: Date, { date = '', until = date }: Parts): DateRange {
  const [from = '', to = ''] = [date, until].map((numbers) => {
    const [day, month = 1, year = today.getFullYear()] = numbers.split('.').map(Number)
    return formatDate(new Date(year < 100 ? 2000 + year : year, month - 1, day))
  })
  return { from, to }
}
