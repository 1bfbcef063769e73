/*
 * Draws one month as a grid of day buttons, with buttons to step to the months beside it. It keeps
 * no state: the shown month and the selected day come in as props, and steps and picks go out
 * through callbacks. The date arithmetic lies in monthGrid.ts.
 */
import { Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { formatDate } from '../../../../shared/meetings/meetingDate.ts'
import { formatLocale } from '../../i18n/i18n.ts'
import { daysOf, monthLabel, monthOf, weekdayColumn, weekdayNames } from './monthGrid.ts'

interface MonthPickerProps {
  month: Date
  selected: Date
  onView: (month: Date) => void
  /**
   * Gets local midnight of the day; the time of day is for the caller to add.
   */
  onPick: (day: Date) => void
}

export function MonthPicker({ month, selected, onView, onPick }: MonthPickerProps) {
  const { t, i18n } = useTranslation('common', { keyPrefix: 'dateTime' })
  const locale = formatLocale(i18n.language)
  const fullDate = new Intl.DateTimeFormat(locale, { dateStyle: 'long' })
  // Days are compared as formatted dates, not as instants: the selected value carries a time such
  // as 14:30, while the grid's days start at midnight.
  const today = formatDate(new Date())

  // Date carries a month index past the year's end, so a step from December (11 + 1 = 12) gives
  // January of the next year.
  const stepButton = (name: 'prevMonth' | 'nextMonth', offset: number) => (
    <button
      type="button"
      className={`icon-btn ${offset < 0 ? 'back' : 'forward'}`}
      aria-label={t(name)}
      onClick={() => onView(monthOf(month, offset))}
    >
      <Icon name="chevronRight" size={16} />
    </button>
  )

  return (
    <>
      <div className="date-month">
        {stepButton('prevMonth', -1)}
        <span aria-live="polite">{monthLabel(month, locale)}</span>
        {stepButton('nextMonth', 1)}
      </div>
      <div className="date-weekdays">
        {weekdayNames(locale).map((name) => (
          <span key={name}>{name}</span>
        ))}
      </div>
      <div className="date-days">
        {daysOf(month).map((day) => (
          <button
            key={day.getDate()}
            type="button"
            style={{ gridColumn: weekdayColumn(day) }}
            aria-label={fullDate.format(day)}
            aria-pressed={formatDate(day) === formatDate(selected)}
            aria-current={formatDate(day) === today ? 'date' : undefined}
            onClick={() => onPick(day)}
          >
            {day.getDate()}
          </button>
        ))}
      </div>
    </>
  )
}
