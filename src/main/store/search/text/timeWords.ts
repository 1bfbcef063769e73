// How times are named, as sources of regular expressions, and what they stand for.

// Names by their first three letters, in the order in which JavaScript counts them.
export const MONTHS =
  'янв jan,фев feb,мар mar,апр apr,май мая мае маю may,июн jun,июл jul,авг aug,сен sep,окт oct,ноя nov,дек dec'
export const WEEKDAYS = 'вос sun,пон mon,вто tue,сре wed,чет thu,пят fri,суб sat'
/** By their first two letters, with the days of a week and of a month. */
export const SIZES: Record<string, number> = {
  дв: 2,
  tw: 2,
  тр: 3,
  th: 3,
  не: 7,
  we: 7,
  ме: 30,
  mo: 30,
}

export const COUNT = '(?<count>\\d{1,2}|дв[ае]|три|two|three)'
export const PERIOD = 'недел\\p{L}+|месяц\\p{L}*|weeks?|months?'
export const UNIT = `(?<unit>день|дн(?:я|ей)|days?|${PERIOD})`
export const WEEKDAY = 'воскресенье|понедельник|вторник|среду|четверг|пятницу|субботу'
export const ENGLISH_WEEKDAY = '(?:sun|mon|tues|wednes|thurs|fri|satur)day'
/** «05.12.2025», «05.12.25» or «05.12». */
export const DATE = '\\d{1,2}\\.\\d{1,2}\\.(?:20)?\\d\\d|\\d\\d\\.(?:0[1-9]|1[0-2])'
export const DAY = '(?<day>\\d{1,2})(?:-?го|st|nd|rd|th)?'
/** «С 3 по 5 марта» names more than the 5th, and "next Monday" and "by Monday" lie ahead. */
export const ALONE = '(?<![–—-]|(?<!\\p{L})(?:до|к|по|и|and|to|by|until|since|next|this|every) )'
/** Past tenses, «прошлый» and «итоги», "last" and "Friday's". */
export const LOOKING_BACK =
  "\\p{L}+[аеёиоуыяш]л[аио]?(?:сь|ся)?|шл[аио]|прошл\\p{L}+|итог\\p{L}*|last|did|said|was|were|(?!need)\\p{L}+ed|\\p{L}+day['’]s"
export const YEAR = '(?<year>20\\d\\d|прошл(?:ого|ом) год[ау]|last year)'
const RUSSIAN = '(?:январ|феврал|март|апрел|ма(?!с)|ию[нл]|август|сентябр|октябр|ноябр|декабр)'
const ENGLISH = 'january|february|march|april|june|july|august|september|october|november|december'
export const MONTH = `${RUSSIAN}(?:[аеийуьюя]|[её]м|ом|(?:ь|й|ов)?ск\\p{L}+)?|${ENGLISH}`
/** "Jan" may be a person, and "may" a verb, unless a day stands beside it. */
export const MONTH_OF_DAY = `${RUSSIAN}[ая]|${ENGLISH}|(?:jan|feb|mar|apr|may|jun|jul|aug|sept?|oct|nov|dec)\\.?`
export const MAY = '(?<=(?:in|of|for) )may|(?<=\\p{L} )(?-i:May)'
