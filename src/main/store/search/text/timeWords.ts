// How times are named, in lower case, as sources of regular expressions in which «…» is any ending.

// Twelve months or seven days each, in the order in which JavaScript counts them.
const RUSSIAN = 'январ|феврал|март|апрел|ма|июн|июл|август|сентябр|октябр|ноябр|декабр'
const ENGLISH =
  'january|february|march|april|may|june|july|august|september|october|november|december'
export const MONTHS = `${RUSSIAN}|${ENGLISH}|jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec`
export const WEEKDAY = 'воскресенье|понедельник|вторник|среду|четверг|пятницу|субботу'
export const ENGLISH_WEEKDAY = 'sunday|monday|tuesday|wednesday|thursday|friday|saturday'

export const NUMBERS: Record<string, number> = { два: 2, две: 2, two: 2, три: 3, three: 3 }
export const COUNT = `(?<count>\\d{1,2}|${Object.keys(NUMBERS).join('|')})`
export const UNIT = '(?:дня|дней|days|(?<weeks>недел|week)[а-я]*s?|(?<months>месяц|month)[а-я]*s?)'

/** «05.12.2025», «05.12.25» or «05.12». */
export const DATE = '(?:\\d{1,2}\\.\\d{1,2}\\.(?:20)?\\d\\d|\\d\\d\\.(?:0[1-9]|1[0-2]))'
export const DAY = '(?<day>\\d{1,2})(?:-?го|st|nd|rd|th)?'
/** «Марта», «мая» or "Sept." */
export const MONTH_OF_DAY = `(?<month>${MONTHS})[аяt]?\\.?`
/** In any case, and «мартовский». But «маска» is none, and "may" mostly a verb. */
export const MONTH = `(?!маск|may)(?<month>${RUSSIAN}|${ENGLISH})(?:[аейуьюя]|[оеё]м|(?:ь|й|ов)?ск…)?`
export const YEAR = '(?<year>20\\d\\d|прошл(?:ого|ом) год[ау]|last year)'

/** «За март» is over, and «на март» and "for March" lie ahead. «На мартовской встрече» may be either. */
export const PREPOSITION = '(?:(?<preposition>за|на|к|до|по|про|for|by|about) (?!…ск))?'

/** «С 3 по 5 марта» names more than the 5th, and "next Monday" and "by Monday" lie ahead. */
export const ALONE = '(?<![–—-]|(?<!\\p{L})(?:до|к|по|и|and|to|by|until|since|next|this|every) )'
/** Past tenses, «прошлый» and «итоги», "last" and "Friday's". But «дела» and "planned" may lie ahead. */
export const LOOKING_BACK =
  '(?!(?:дел[ао]?|или|цели|недели)(?!\\p{L}))…[аеёиоуыяш]л[аио]?(?:сь|ся)?|прошл…|итог…|' +
  "last|did|said|was|were|went|came|took|made|summar…|recap|(?!need|plann|schedul|book)…ed|…day['’]s"
