import { addDays, startOfWeekMonday } from '../../../../shared/localDays.ts'
import { formatDate } from '../../../../shared/meetings/meetingDate.ts'

/** Local calendar dates as "YYYY-MM-DD"; both days belong to the range. */
export interface DateRange {
  from: string
  to: string
}

interface DateMentions {
  range?: DateRange
  /** Global patterns for the words that named a date, which are no search terms. */
  found: RegExp[]
}

const HARD_ADJECTIVE = '(?:ий|ого|ому|им|ом|ая|ой|ую|ое|ие|их|ими)'
const SOFT_ADJECTIVE = '(?:ий|его|ему|им|ем|яя|ей|юю|ее|ие|их|ими)'
const HARD_MONTH = `(?:[аеу]|ом|овск${HARD_ADJECTIVE})?`
const SOFT_MONTH = `(?:[ьаяеийю]|[её]м|ь?ск${HARD_ADJECTIVE})?`
const DAY_ADJECTIVE = `(?:шн${SOFT_ADJECTIVE})?`

/** From Sunday on, as JavaScript counts them, and in the form that follows «в» or "on". */
const WEEKDAYS = [
  'воскресенье|sunday',
  'понедельник|monday',
  'вторник|tuesday',
  'среду|wednesday',
  'четверг|thursday',
  'пятницу|friday',
  'субботу|saturday',
]

/** «в четверг, 5 марта» is about the 5th. */
const BEFORE_DATE = ',? (?:\\d|jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)'

/** When a question holds several of these, the first in this order sets the range. */
const RELATIVE_DATE_PATTERNS: readonly [RegExp, (today: Date, words: string) => DateRange][] = [
  [wholeWord(rolling('week')), (today) => dayRange(today, -7, 0)],
  [wholeWord(rolling('month')), (today) => dayRange(today, -30, 0)],
  [wholeWord('на прошлой неделе|last week'), (today) => weekOf(addDays(today, -7))],
  [
    wholeWord('в прошлом месяце|last month'),
    (today) => monthRange(today.getFullYear(), today.getMonth() - 1),
  ],
  [wholeWord('на этой неделе|this week'), weekOf],
  [
    wholeWord('в этом месяце|this month'),
    (today) => monthRange(today.getFullYear(), today.getMonth()),
  ],
  [wholeWord('за неделю'), (today) => dayRange(today, -7, 0)],
  [wholeWord('за месяц(?:[аеуы]|ем)?'), (today) => dayRange(today, -30, 0)],
  [wholeWord(`сегодня${DAY_ADJECTIVE}|today`), (today) => dayRange(today, 0, 0)],
  [
    wholeWord(`позавчера${DAY_ADJECTIVE}|(?:the )?day before yesterday`),
    (today) => dayRange(today, -2, -2),
  ],
  [wholeWord(`вчера${DAY_ADJECTIVE}|yesterday`), (today) => dayRange(today, -1, -1)],
  [
    wholeWord(
      `(?:во?|on|last) (?:прошл(?:ый|ую|ое) |эт(?:от|у|о) |last )?(?:${WEEKDAYS.join('|')})(?!${BEFORE_DATE})`,
    ),
    latestNamed,
  ],
]

/** A month unless it reads like the verb: «what may change», «May I ask». */
const MAY = [
  '(?<=\\b(?:in|of|by|on|for|from|since|until|before|after|during|last|next|early|late|mid)[ -])may',
  'may(?=,? (?:of )?\\d)',
  '(?-i:May)(?! (?:I|we|you|he|she|it|they|the|this|that|not|be)\\b)',
].join('|')

const MONTH_NAMES = [
  `январ${SOFT_MONTH}|january`,
  `феврал${SOFT_MONTH}|february`,
  `март${HARD_MONTH}|march`,
  `апрел${SOFT_MONTH}|april`,
  `ма(?:[йяеюа]|ем|йск${HARD_ADJECTIVE})|${MAY}`,
  `июн${SOFT_MONTH}|june`,
  `июл${SOFT_MONTH}|july`,
  `август${HARD_MONTH}|august`,
  `сентябр${SOFT_MONTH}|september`,
  `октябр${SOFT_MONTH}|october`,
  `ноябр${SOFT_MONTH}|november`,
  `декабр${SOFT_MONTH}|december`,
]

/** One capture group for each month, in calendar order. */
const ANY_MONTH = wholeWord(MONTH_NAMES.map((forms) => `(${forms})`).join('|'))
const ANY_YEAR = /\b20\d\d\b/g
const DAY = '((?:0?[1-9]|[12]\\d|3[01])(?:-?го|st|nd|rd|th)?)'
/** A span such as «с 3 по 5 марта» or "since 3 March" names more than that day. */
const SPAN = '(?:со?|к|по|до|после|и|from|since|by|to|until|before|after|and) |[\\p{L}\\p{N}.,–—-]'
const DAY_BEFORE_MONTH = new RegExp(`(?<!${SPAN})${DAY}(?: of)? $`, 'iu')
const DAY_AFTER_MONTH = new RegExp(`^ (?:the )?${DAY}(?![\\p{L}\\p{N}–—-])`, 'iu')
/** How many characters after a month name may hold its year. */
const YEAR_WINDOW = 15

/** A relative phrase wins over a month name, and a month name over a bare year. */
export function extractDateRange(question: string, today: Date): DateMentions {
  const relative = RELATIVE_DATE_PATTERNS.filter(([pattern]) => question.search(pattern) >= 0)
  const [month] = question.matchAll(ANY_MONTH)
  const found = [...relative.map(([pattern]) => pattern), ...(month ? [ANY_MONTH] : [])]

  const [first] = relative
  if (first) {
    const [pattern, rangeFrom] = first
    return { range: rangeFrom(today, question.match(pattern)?.[0] ?? ''), found }
  }

  if (month) {
    const end = month.index + month[0].length
    const year = question.slice(end, end + YEAR_WINDOW).match(ANY_YEAR)?.[0]
    const day = dayBeside(question.slice(0, month.index), month[0], question.slice(end))
    const numbers = [day, year].filter((number) => number !== undefined)
    const start = new Date(
      year ? Number(year) : today.getFullYear(),
      month.slice(1).findIndex(Boolean),
      day ? Number.parseInt(day, 10) : 1,
    )
    return {
      range: day ? dayRange(start, 0, 0) : monthRange(start.getFullYear(), start.getMonth()),
      found: [...found, ...numbers.map((number) => new RegExp(`(?<!\\d)${number}(?!\\d)`, 'g'))],
    }
  }

  const year = question.match(ANY_YEAR)?.[0]
  return year
    ? { range: { from: `${year}-01-01`, to: `${year}-12-31` }, found: [ANY_YEAR] }
    : { found }
}

/** In «3 марта», "the 3rd of March" and "March 3", but not in «3 мартовских отчёта». */
function dayBeside(before: string, month: string, after: string): string | undefined {
  const isEnglish = /[a-z]$/i.test(month)
  const day = isEnglish || /[ая]$/i.test(month) ? DAY_BEFORE_MONTH.exec(before) : null
  return (day ?? (isEnglish ? DAY_AFTER_MONTH.exec(after) : null))?.[1]
}

/** Bounded by letters on neither side, so that «самая», «маяк» and «смартфон» name no month. */
function wholeWord(source: string): RegExp {
  return new RegExp(`(?<!\\p{L})(?:${source})(?!\\p{L})`, 'giu')
}

/** English for «за неделю», where "last week" alone is the calendar's. */
function rolling(period: string): string {
  return `(?:over|for) the ${period}|the (?:last|past) ${period}|past ${period}`
}

function dayRange(day: Date, fromOffset: number, toOffset: number): DateRange {
  return {
    from: formatDate(addDays(day, fromOffset)),
    to: formatDate(addDays(day, toOffset)),
  }
}

/** The latest day before today that the last of the words names. */
function latestNamed(today: Date, words: string): DateRange {
  const weekday = WEEKDAYS.findIndex((names) => new RegExp(`(?:${names})$`, 'i').test(words))
  const daysAgo = ((today.getDay() - weekday + 6) % 7) + 1
  return dayRange(today, -daysAgo, -daysAgo)
}

function weekOf(day: Date): DateRange {
  return dayRange(startOfWeekMonday(day), 0, 6)
}

function monthRange(year: number, monthIndex: number): DateRange {
  return {
    from: formatDate(new Date(year, monthIndex, 1)),
    to: formatDate(new Date(year, monthIndex + 1, 0)),
  }
}
