import { addDays, startOfWeekMonday } from '../../../../shared/localDays.ts'
import { formatDate } from '../../../../shared/meetings/meetingDate.ts'
import { STOPWORDS } from '../text/stopwords.ts'
import { tokenize } from '../text/tokenize.ts'

/** Local calendar dates as "YYYY-MM-DD"; both days belong to the range. */
export interface DateRange {
  from: string
  to: string
}

/**
 * Global patterns for the words that only say when a meeting was, and so are no search terms. A day is
 * not among them, since it may have been spoken of: «демо в пятницу».
 */
interface DateMentions {
  range?: DateRange
  relative: RegExp[]
  /** Months and years. If nothing was recorded then, they too were spoken of: «бюджет на 2027». */
  calendar: RegExp[]
}

const HARD_ADJECTIVE = '(?:ий|ого|ому|им|ом|ая|ой|ую|ое|ие|их|ими)'
const SOFT_ADJECTIVE = '(?:ий|его|ему|им|ем|яя|ей|юю|ее|ие|их|ими)'
const HARD_MONTH = `(?:[аеу]|ом|овск${HARD_ADJECTIVE})?`
const SOFT_MONTH = `(?:[ьаяеийю]|[её]м|ь?ск${HARD_ADJECTIVE})?`
const DAY_ADJECTIVE = `(?:шн${SOFT_ADJECTIVE})?`

/** From Sunday on, as JavaScript counts them, and in the form that follows «в». */
const WEEKDAYS = ['воскресенье', 'понедельник', 'вторник', 'среду', 'четверг', 'пятницу', 'субботу']
const ENGLISH_WEEKDAYS = 'sunday|monday|tuesday|wednesday|thursday|friday|saturday'

const ENGLISH_MONTH = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)'
/** «в четверг, 5 марта» is about the 5th. */
const BEFORE_DATE = `,? (?:\\d|${ENGLISH_MONTH})`
/** "by Friday" and "next Friday" lie ahead, and "since Friday" names more than that day. */
const OTHER_DAYS = '(?:next|this|every|by|until|till|since|from|to|through|before|after|for)'

/** «05.12.2025», «05.12.25» or «05.12». */
const IN_NUMBERS = '(?:\\d{1,2}\\.\\d{1,2}\\.20\\d\\d|\\d\\d\\.(?:0[1-9]|1[0-2])(?:\\.2\\d)?)'

type DatePatterns = readonly [RegExp, (today: Date, words: string) => DateRange][]

/** When a question holds several of these, the first in this order sets the range. */
const RELATIVE_DATE_PATTERNS: DatePatterns = [
  [wholeWord(rolling('week')), (today) => dayRange(today, -7, 0)],
  [wholeWord(rolling('month')), latestDays],
  [
    wholeWord('(?:на )?прошл(?:ой недел[еи]|ую неделю)|на той неделе|last week'),
    (today) => weekOf(addDays(today, -7)),
  ],
  [
    wholeWord('(?:в )?прошл(?:ом месяце|ого месяца|ый месяц)|last month'),
    (today) => monthRange(today.getFullYear(), today.getMonth() - 1),
  ],
  [wholeWord('(?:на )?этой недел[еи]|this week'), weekOf],
  [
    wholeWord('(?:в )?эт(?:ом месяце|ого месяца)|this month'),
    (today) => monthRange(today.getFullYear(), today.getMonth()),
  ],
  [
    wholeWord(
      'за (?:последнюю )?неделю|(?<=итог\\p{L}* )недели|(?<=(?:summar\\p{L}+|sum up|recap)(?: of)? )the week',
    ),
    (today) => dayRange(today, -7, 0),
  ],
  [wholeWord('за (?:последний )?месяц(?:[аеуы]|ем)?'), latestDays],
  [wholeWord(`сегодня${DAY_ADJECTIVE}|today`), (today) => dayRange(today, 0, 0)],
  [
    wholeWord(`позавчера${DAY_ADJECTIVE}|(?:the )?day before yesterday`),
    (today) => dayRange(today, -2, -2),
  ],
  [wholeWord(`вчера${DAY_ADJECTIVE}|yesterday`), (today) => dayRange(today, -1, -1)],
  [
    wholeWord(
      '(?:день|неделю|(?:\\d{1,2}|дв[ае]|три) (?:дн(?:я|ей)|недел[иь])) назад|(?:a (?:day|week)|(?:\\d{1,2}|two|three) (?:day|week)s) ago',
    ),
    ago,
  ],
]

/** Likewise, if the question holds no relative phrase. */
const DAY_PATTERNS: DatePatterns = [
  [
    new RegExp(`(?<![\\d.,])${IN_NUMBERS}(?:(?: по | ?[–—-] ?)${IN_NUMBERS})?(?![.,]?\\d)`, 'gi'),
    daysInNumbers,
  ],
  [/(?<!\d)20\d\d-(?:0[1-9]|1[0-2])-\d\d(?!\d)/g, (_, words) => ({ from: words, to: words })],
  [
    wholeWord(`\\d{1,2}(?:-?го)? числа|on the \\d{1,2}(?:st|nd|rd|th)(?! (?:of|${ENGLISH_MONTH}))`),
    latestDayOfMonth,
  ],
]

const WEEKDAY_PATTERN: DatePatterns[number] = [
  wholeWord(
    `(?:во? (?:прошл(?:ый|ую|ое) |эт(?:от|у|о) )?(?:${WEEKDAYS.join('|')})|(?<!${OTHER_DAYS} )(?:(?:on|last) )*(?:${ENGLISH_WEEKDAYS}))(?!${BEFORE_DATE})`,
  ),
  latestNamed,
]

/** Past tenses, «прошлый» and «итоги», "last" and "Friday's". */
const LOOKS_BACK = wholeWord(
  "\\p{L}+[аеёиоуыяш]л[аио]?(?:сь|ся)?|прошл\\p{L}+|итог\\p{L}*|last|did|said|was|were|(?!need)\\p{L}+ed|\\p{L}+day['’]s",
)

/** A month unless it reads like the verb: «what may change», «May I ask». */
const MAY = [
  '(?<=\\b(?:in|of|by|on|for|from|since|until|before|after|during|last|next|early|late|mid)[ -])may',
  'may(?=,? (?:of )?\\d)',
  '(?-i:May)(?! (?:I|we|you|he|she|it|they|the|this|that|not|be)\\b)',
].join('|')

/** "Jan" alone is a person. */
const shortMonth = (name: string) => `${name}(?=\\.? \\d)|(?<=\\d(?:st|nd|rd|th)? )${name}`

const MONTH_NAMES = [
  `январ${SOFT_MONTH}|january|${shortMonth('jan')}`,
  `феврал${SOFT_MONTH}|february|${shortMonth('feb')}`,
  `март${HARD_MONTH}|march|${shortMonth('mar')}`,
  `апрел${SOFT_MONTH}|april|${shortMonth('apr')}`,
  `ма(?:[йяеюа]|ем|йск${HARD_ADJECTIVE})|${MAY}`,
  `июн${SOFT_MONTH}|june|${shortMonth('jun')}`,
  `июл${SOFT_MONTH}|july|${shortMonth('jul')}`,
  `август${HARD_MONTH}|august|${shortMonth('aug')}`,
  `сентябр${SOFT_MONTH}|september|${shortMonth('sept?')}`,
  `октябр${SOFT_MONTH}|october|${shortMonth('oct')}`,
  `ноябр${SOFT_MONTH}|november|${shortMonth('nov')}`,
  `декабр${SOFT_MONTH}|december|${shortMonth('dec')}`,
]

/** One capture group for each month, in calendar order. */
const ANY_MONTH = wholeWord(MONTH_NAMES.map((forms) => `(${forms})`).join('|'))
const ANY_YEAR = /\b20\d\d\b/g
const LAST_YEAR = wholeWord('прошл(?:ом году|ого года)|last year')
const DAY = '((?:0?[1-9]|[12]\\d|3[01])(?:-?го|st|nd|rd|th)?)'
/** A span such as «с 3 по 5 марта» or "since 3 March" names more than that day. */
const SPAN =
  '(?<!\\p{L})(?:со?|к|по|до|после|и|from|since|by|to|until|before|after|and) |[\\p{L}\\p{N}.,–—-]'
const DAY_BEFORE_MONTH = new RegExp(`(?<!${SPAN})${DAY}(?: of)? $`, 'iu')
const DAY_AFTER_MONTH = new RegExp(`^\\.? (?:the )?${DAY}(?![\\p{L}\\p{N}–—-])`, 'iu')
/** How many characters after a month name may hold its year. */
const YEAR_WINDOW = 15

const MONTH_STEM = '(?:январ|феврал|март|апрел|ма|июн|июл|август|сентябр|октябр|ноябр|декабр)'
const MONTH = `(?:${MONTH_NAMES.join('|')})`
/**
 * Says when something was spoken of: «в октябре», «решили за неделю» or "last week". What is only of a
 * time, as «акт за октябрь» and "last week's report" are, is spoken of later, too.
 */
export const SPOKEN_THEN = wholeWord(
  [
    `(?:${MONTH_STEM}|недел|месяц|начал|середин|половин|конц)е|году|назад|ago`,
    `на ${MONTH_STEM}(?:ов|[йь])?ск(?:ой|ом|их)|\\d ${MONTH}`,
    'за (?:последн\\p{L}+ )?(?:неделю|месяц)|(?<=\\p{L}л[аои]? )за|что нового',
    `(?:in|during|at the) (?:(?:early|mid|late)[ -])?(?:${MONTH}|20\\d\\d)`,
    "(?<!(?:of|from|for) )(?:last|past|this) (?:week|month|year)(?!['’]s)",
  ].join('|'),
)

const LATEST = '(?:последн\\p{L}+|last|latest)'
const MEETING = '(?:встреч|созвон|звон)\\p{L}*|meeting|call'
export const LAST_MEETING = wholeWord(`${LATEST} (?:${MEETING})`)
export const WHAT_IS_NEW = wholeWord(
  `что нового|новост\\p{L}+|news|what(?:['’]s| is) new|${LATEST}(?: (?:${MEETING}))?`,
)

/** A relative phrase wins over a day, a day over a month name, and a month name over a bare year. */
export function extractDateRange(text: string, today: Date): DateMentions {
  const question = text.replace(LAST_YEAR, String(today.getFullYear() - 1))
  const isNamed = ([pattern]: DatePatterns[number]) => question.search(pattern) >= 0
  const relative = RELATIVE_DATE_PATTERNS.filter(isNamed)
  const month = findMonth(question)
  const found = {
    relative: [LAST_YEAR, ...relative.map(([pattern]) => pattern)],
    calendar: month && !month.day ? [ANY_MONTH] : [],
  }

  const days = looksAhead(question) ? DAY_PATTERNS : [...DAY_PATTERNS, WEEKDAY_PATTERN]
  const first = relative[0] ?? days.find(isNamed)
  if (first) {
    const [pattern, rangeFrom] = first
    return { ...found, range: rangeFrom(today, question.match(pattern)?.[0] ?? '') }
  }

  if (month) {
    const { index, day, year } = month
    const start = new Date(year ?? today.getFullYear(), index, day ?? 1)
    // In January, «28 декабря» is last year's.
    if (day && !year && start > today) start.setFullYear(start.getFullYear() - 1)
    if (year) found.calendar.push(new RegExp(`(?<!\\d)${year}(?!\\d)`, 'g'))
    return {
      ...found,
      range: day ? dayRange(start, 0, 0) : monthRange(start.getFullYear(), index),
    }
  }

  const year = question.match(ANY_YEAR)?.[0]
  if (!year) return found
  return { ...found, calendar: [ANY_YEAR], range: { from: `${year}-01-01`, to: `${year}-12-31` } }
}

/** As «Что у нас в пятницу?» does, but neither «Что решили в пятницу?» nor «Ретро в пятницу». */
function looksAhead(question: string): boolean {
  const [first = ''] = tokenize(question.replace(/^(?:\p{L}+[!,] )+/u, ''))
  return STOPWORDS.has(first) && question.search(LOOKS_BACK) < 0
}

/** The first month of a question, with the day and the year beside it. */
function findMonth(question: string) {
  const [month] = question.matchAll(ANY_MONTH)
  if (!month) return undefined
  const after = question.slice(month.index + month[0].length)
  const year = after.slice(0, YEAR_WINDOW).match(ANY_YEAR)?.[0]
  return {
    index: month.slice(1).findIndex(Boolean),
    day: dayBeside(question.slice(0, month.index), month[0], after),
    year: year ? Number(year) : undefined,
  }
}

/** In «3 марта», "the 3rd of March" and "March 3", but not in «3 мартовских отчёта». */
function dayBeside(before: string, month: string, after: string): number | undefined {
  const isEnglish = /[a-z]$/i.test(month)
  const first = isEnglish || /[ая]$/i.test(month) ? DAY_BEFORE_MONTH.exec(before) : null
  const day = first ?? (isEnglish ? DAY_AFTER_MONTH.exec(after) : null)
  return day ? Number.parseInt(day[1] ?? '', 10) : undefined
}

/** Bounded by letters on neither side, so that «самая», «маяк» and «смартфон» name no month. */
function wholeWord(source: string): RegExp {
  return new RegExp(`(?<!\\p{L})(?:${source})(?!\\p{L})`, 'giu')
}

/** English for «за неделю», where "last week" alone is the calendar's. */
function rolling(period: string): string {
  return `(?:over|for) the ${period}|the (?:last|past) ${period}|past ${period}`
}

export function latestDays(today: Date): DateRange {
  return dayRange(today, -30, 0)
}

function dayRange(day: Date, fromOffset: number, toOffset: number): DateRange {
  return {
    from: formatDate(addDays(day, fromOffset)),
    to: formatDate(addDays(day, toOffset)),
  }
}

function ago(today: Date, words: string): DateRange {
  const named = [/^(?:дв|two)/i, /^(?:три|three)/i].findIndex((name) => name.test(words))
  const count = Number.parseInt(words, 10) || named + 2
  return /нед|week/i.test(words)
    ? weekOf(addDays(today, -7 * count))
    : dayRange(today, -count, -count)
}

/** One day, or the first and the last. Without a year they are of this one. */
function daysInNumbers(today: Date, words: string): DateRange {
  const [from = '', to = from] = (words.match(/[\d.]+/g) ?? []).map((date) => {
    const [day = 1, month = 1, year = today.getFullYear()] = date.split('.').map(Number)
    return formatDate(new Date(year < 100 ? 2000 + year : year, month - 1, day))
  })
  return { from, to }
}

function latestDayOfMonth(today: Date, words: string): DateRange {
  const day = Number(/\d+/.exec(words))
  const monthsAgo = day > today.getDate() ? 1 : 0
  return dayRange(new Date(today.getFullYear(), today.getMonth() - monthsAgo, day), 0, 0)
}

/** The latest day before today that the last of the words names. */
function latestNamed(today: Date, words: string): DateRange {
  const [name = ''] = /\p{L}+$/u.exec(words.toLowerCase()) ?? []
  const weekday = Math.max(WEEKDAYS.indexOf(name), ENGLISH_WEEKDAYS.split('|').indexOf(name))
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
