/*
 * Puts the week together in one scrolling section: the heads, the all-day row, the hours and a
 * column per day. Whether `now` falls into the week decides if the current time is drawn and which
 * hour the grid opens at. The highlighted meeting is looked up among the segments; its start lets
 * useGridScroll bring the block into view, and starts the timer after which the parent is told to
 * end the highlight.
 */
import { classNames } from '@kelo/ui'
import type { CalendarOccurrence } from '@kelo/validation'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { formatLocale } from '../../../i18n/i18n.ts'
import { formatLongDay } from '../formats.ts'
import type { AllDayLayout } from '../week/layoutAllDay.ts'
import { wallClockMinute } from '../week/time.ts'
import type { WeekRange } from '../week/weekRange.ts'
import { AllDayStrip } from './AllDayStrip.tsx'
import { DayBlocks } from './DayBlocks.tsx'
import { DayHeads } from './DayHeads.tsx'
import { dayColumns } from './dayColumns.ts'
import { fmtMin, HOUR_PX, minutesToPx } from './geometry.ts'
import { type ConnectionById, type GridSegment, meetingIdOf, type OnSelect } from './gridItems.ts'
import { useGridScroll } from './useGridScroll.ts'
import './weekGrid.css'

const HIGHLIGHT_MS = 1200
/**
 * The full hours from 60 to 1380, so 01:00 to 23:00. Midnight has no label at either end of the
 * day.
 */
const LABELLED_MINUTES = Array.from({ length: 23 }, (_, index) => (index + 1) * 60)
/** An hour's label this near to the current time would show from behind it. */
const NOW_LABEL_CLEARANCE_MIN = 18
/** One placeholder for each working day. */
const SKELETON = [
  { hour: 9, hours: 3 },
  { hour: 11, hours: 2 },
  { hour: 9, hours: 4 },
  { hour: 14, hours: 2 },
  { hour: 10, hours: 3 },
]

interface WeekGridProps {
  week: WeekRange
  now: Date
  segments: GridSegment[]
  allDay: AllDayLayout<CalendarOccurrence>
  connectionById: ConnectionById
  /**
   * Sets aria-busy and nothing else; the placeholders and the spoken loading text depend on
   * showSkeleton.
   */
  loading: boolean
  showSkeleton: boolean
  /** The meeting whose block is pointed out. Its moment is counted from when the block is drawn. */
  highlightId?: string
  /**
   * Has to stay the same function between renders, as a new one restarts the highlight's timer.
   */
  onHighlightEnd: () => void
  onSelect: OnSelect
}

function HourGutter({ nowMin }: { nowMin?: number }) {
  // At 10:10 the label of 10:00 is 10 minutes away and is left out, while 11:00 stays. At 10:30
  // both are 30 minutes away and stay.
  const isClear = (minute: number) =>
    nowMin === undefined || Math.abs(minute - nowMin) >= NOW_LABEL_CLEARANCE_MIN

  return (
    <div className="cal-gutter" aria-hidden>
      {LABELLED_MINUTES.filter(isClear).map((minute) => (
        <span key={minute} style={{ top: minutesToPx(minute) }}>
          {fmtMin(minute)}
        </span>
      ))}
      {nowMin !== undefined && (
        <span className="cal-now-label" style={{ top: minutesToPx(nowMin) }}>
          {fmtMin(nowMin)}
        </span>
      )}
    </div>
  )
}

function Placeholder({ dayIndex }: { dayIndex: number }) {
  // Undefined for indexes 5 and 6, so the weekend gets no placeholder. Monday's entry, 3 hours
  // from 9:00, is drawn at 432 px with a height of 140 px.
  const place = SKELETON[dayIndex]
  if (!place) return null
  const style = { top: place.hour * HOUR_PX, height: place.hours * HOUR_PX - 4 }
  return <div className="cal-placeholder" style={style} />
}

export function WeekGrid(props: WeekGridProps) {
  const { week, now, segments, allDay, connectionById, loading, showSkeleton } = props
  const { highlightId, onHighlightEnd, onSelect } = props
  const { t, i18n } = useTranslation('calendar')
  const columns = dayColumns(week, now)
  const hasToday = columns.some(({ isToday }) => isToday)
  // Undefined in a week without today, which removes the time label and the line. In the current
  // week the line crosses all the day columns, not just today's.
  const nowMin = hasToday ? wallClockMinute(now) : undefined
  // Undefined until a block of the meeting is among the segments. If the meeting has several
  // segments, the first in the array gives the minute.
  const highlightMin = highlightId
    ? segments.find((seg) => meetingIdOf(seg) === highlightId)?.startMin
    : undefined

  // The week is passed as a number because effects compare their dependencies by identity: two
  // equal Date objects would count as a change and scroll the grid again.
  const scroller = useGridScroll({
    weekKey: week.startLocal.getTime(),
    currentHour: hasToday ? now.getHours() : undefined,
    highlightMin,
  })

  // Keeps the timer from running while the block is still to come. The comparison is with
  // undefined, as a block that starts at midnight has minute 0 and counts as drawn.
  const drawnHighlight = highlightMin === undefined ? undefined : highlightId
  useEffect(() => {
    if (!drawnHighlight) return
    const timer = setTimeout(onHighlightEnd, HIGHLIGHT_MS)
    // When the highlight changes or goes away, the old timer is cleared, so it cannot cut the next
    // highlight short.
    return () => clearTimeout(timer)
  }, [drawnHighlight, onHighlightEnd])

  return (
    <section
      ref={scroller}
      className="cal-grid"
      aria-label={t('gridLabel')}
      aria-busy={loading}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to be able to scroll it.
      tabIndex={0}
    >
      <div className="cal-grid-head">
        <DayHeads monday={week.startLocal} columns={columns} now={now} />
        <div className="cal-corner" />
        <AllDayStrip
          layout={allDay}
          columns={columns}
          connectionById={connectionById}
          onSelect={onSelect}
        />
      </div>

      {showSkeleton && (
        <p className="sr-only" role="status">
          {t('loading')}
        </p>
      )}

      <div className="cal-grid-body">
        <HourGutter nowMin={nowMin} />
        {columns.map(({ key, day, marks }, dayIndex) => (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset takes no part in the grid's layout.
          <div
            key={key}
            role="group"
            className={classNames('cal-cell cal-day', marks)}
            aria-label={formatLongDay(day, formatLocale(i18n.language))}
            data-day={key}
          >
            {nowMin !== undefined && (
              <div className="cal-now" style={{ top: minutesToPx(nowMin) }} />
            )}
            <DayBlocks
              dayIndex={dayIndex}
              segments={segments}
              connectionById={connectionById}
              highlightId={highlightId}
              onSelect={onSelect}
            />
            {showSkeleton && <Placeholder dayIndex={dayIndex} />}
          </div>
        ))}
      </div>
    </section>
  )
}
