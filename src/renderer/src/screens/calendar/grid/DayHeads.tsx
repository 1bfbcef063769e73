/*
 * Labels the columns of the week grid. A date is there twice: in full for screen readers, and as a
 * short weekday and a number that are hidden from them, so it is not read out twice. The corner
 * beside the dates holds the time zone and the week's number.
 */
import { classNames } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { formatLocale } from '../../../i18n/i18n.ts'
import { formatLongDay } from '../formats.ts'
import { isoWeekNumber } from '../week/weekRange.ts'
import type { DayColumn } from './dayColumns.ts'

interface DayHeadsProps {
  monday: Date
  columns: DayColumn[]
  now: Date
}

/**
 * The name is picked out of a whole formatted date. The instant matters, since a zone with
 * daylight saving time can have a different short name in summer and in winter.
 */
function timeZoneName(now: Date, locale: string): string | undefined {
  const parts = new Intl.DateTimeFormat(locale, { timeZoneName: 'short' }).formatToParts(now)
  return parts.find(({ type }) => type === 'timeZoneName')?.value
}

/** The first row of the grid's header: the corner, then the seven dates. */
export function DayHeads({ monday, columns, now }: DayHeadsProps) {
  const { t, i18n } = useTranslation('calendar')
  const locale = formatLocale(i18n.language)

  return (
    <>
      <div className="cal-corner">
        <span>{timeZoneName(now, locale)}</span>
        <span>{t('weekNumber', { n: isoWeekNumber(monday) })}</span>
      </div>
      {columns.map(({ key, day, isToday, marks }) => (
        <time
          key={key}
          dateTime={key}
          className={classNames('cal-cell cal-day-head', marks)}
          aria-current={isToday ? 'date' : undefined}
        >
          <span className="sr-only">{formatLongDay(day, locale)}</span>
          <span className="cal-weekday" aria-hidden>
            {day.toLocaleDateString(locale, { weekday: 'short' })}
          </span>
          <span className="cal-day-number" aria-hidden>
            {day.getDate()}
          </span>
        </time>
      ))}
    </>
  )
}
