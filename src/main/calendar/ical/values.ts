import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../shared/time.ts'
import type { Parameters } from './contentLines.ts'

/** A date or a date-time as it was written. The numbers need not form a real one. */
export interface IcsDateValue {
  year: number
  month: number
  day: number
  hour: number
  minute: number
  second: number
  isDate: boolean
  isUtc: boolean
  tzid?: string
}

export function parseIcsDateToken(token: string, parameters?: Parameters): IcsDateValue {
  const isDate = parameters?.get('VALUE') === 'DATE' || /^\d{8}$/.test(token)
  const digits = token.replace('Z', '')
  const number = (from: number, to: number) => Number(digits.slice(from, to))
  return {
    year: number(0, 4),
    month: number(4, 6),
    day: number(6, 8),
    hour: isDate ? 0 : number(9, 11),
    minute: isDate ? 0 : number(11, 13),
    second: isDate ? 0 : number(13, 15),
    isDate,
    isUtc: token.endsWith('Z'),
    tzid: parameters?.get('TZID'),
  }
}

const DURATION =
  /^([+-]?)P(?:(\d{1,9})W)?(?:(\d{1,9})D)?(?:T(?:(\d{1,9})H)?(?:(\d{1,9})M)?(?:(\d{1,9})S)?)?$/
const DURATION_UNITS_MS = [7 * DAY_MS, DAY_MS, HOUR_MS, MINUTE_MS, 1000]

/** The milliseconds of a duration such as "PT1H30M", or undefined for any other text. */
export function parseIcsDuration(token: string): number | undefined {
  const match = DURATION.exec(token.trim())
  if (!match) return undefined
  const [, sign, ...amounts] = match
  const total = DURATION_UNITS_MS.reduce((sum, unit, i) => sum + unit * Number(amounts[i] ?? 0), 0)
  return sign === '-' ? -total : total
}
