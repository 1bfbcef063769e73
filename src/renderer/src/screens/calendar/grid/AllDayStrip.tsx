/*
 * Draws the all-day row of the week grid: a background cell per column, the event bars above them
 * and, if the layout had to hide events, a last line with their number. The layout has already
 * given the bars their columns and rows, counted from 0, and the code here turns these into CSS
 * grid lines, which count from 1. A click passes the item and the bar's own button to onSelect.
 */
import { classNames } from '@kelo/ui'
import type { CalendarOccurrence } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { tip, tipIfClipped } from '../../../components/tooltip/tip.ts'
import { formatLocale } from '../../../i18n/i18n.ts'
import { calendarColors } from '../calSlot.ts'
import { eventTitle, formatAllDayDates } from '../formats.ts'
import type { AllDayLayout } from '../week/layoutAllDay.ts'
import type { DayColumn } from './dayColumns.ts'
import { type ConnectionById, itemKey, type OnSelect } from './gridItems.ts'

interface AllDayStripProps {
  layout: AllDayLayout<CalendarOccurrence>
  columns: DayColumn[]
  connectionById: ConnectionById
  onSelect: OnSelect
}

export function AllDayStrip({ layout, columns, connectionById, onSelect }: AllDayStripProps) {
  const { t, i18n } = useTranslation('calendar')
  const { bars, hiddenCount: count } = layout
  // The 1 keeps a row open when there are no bars. Rows count from 0, so bars in rows 0 and 2 need
  // 3 rows, and with hidden events the line about them becomes the fourth.
  const barRows = Math.max(1, ...bars.map(({ row }) => row + 1))
  const rows = barRows + (count > 0 ? 1 : 0)

  return (
    <fieldset className="cal-all-day" aria-label={t('allDayRow')}>
      {columns.map(({ key, marks }, index) => (
        <div
          key={key}
          className={classNames('cal-cell', marks)}
          style={{ gridColumn: index + 1, gridRow: `1 / span ${rows}` }}
        />
      ))}
      {bars.map(({ event, startCol, endCol, row }) => {
        const item = { kind: 'event', event } as const
        const title = eventTitle(event.title)
        const calendar = connectionById.get(event.connectionId)?.name
        // endCol is the last column that the bar covers, while a CSS grid line ends before its
        // number, hence the + 2: columns 1 to 3 become "2 / 5".
        return (
          <button
            key={itemKey(item)}
            type="button"
            className="cal-bar ellipsis"
            style={{
              gridColumn: `${startCol + 1} / ${endCol + 2}`,
              gridRow: row + 1,
              ...calendarColors(event.connectionId),
            }}
            aria-label={[t('allDay'), title, calendar].filter(Boolean).join(', ')}
            aria-description={formatAllDayDates(event, formatLocale(i18n.language))}
            aria-haspopup="dialog"
            {...tipIfClipped(title)}
            onClick={({ currentTarget }) => onSelect(item, currentTarget)}
          >
            {title}
          </button>
        )
      })}
      {count > 0 && (
        <p
          className="cal-all-day-more"
          style={{ gridRow: rows }}
          {...tip(t('moreEvents', { count }))}
        >
          {t('allDayMore', { count })}
        </p>
      )}
    </fieldset>
  )
}
