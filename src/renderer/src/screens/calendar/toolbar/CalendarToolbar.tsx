/*
 * Draws the calendar's top bar: two week arrows, the name of the shown week, and badges for items
 * that the grid left out. It holds no state: a click is passed up through `onStep`, and the new
 * `monday` comes back as a prop. Whatever the parent passes as children follows the label.
 */
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { tipLabel } from '../../../components/tooltip/tip.ts'
import { formatLocale } from '../../../i18n/i18n.ts'
import { formatRange } from './formatRange.ts'
import './toolbar.css'

interface CalendarToolbarProps {
  monday: Date
  /** How many of each kind the grid had no room for. */
  hiddenEvents: number
  hiddenRecordings: number
  /**
   * Off at the ends of the range that can be browsed.
   */
  canPrev: boolean
  canNext: boolean
  /**
   * Takes a signed step: -1 for the left arrow, 1 for the right one.
   */
  onStep: (weeks: number) => void
  /** Stands at the right end. */
  children: ReactNode
}

export function CalendarToolbar(props: CalendarToolbarProps) {
  const { monday, hiddenEvents, hiddenRecordings, canPrev, canNext, onStep, children } = props
  const { t, i18n } = useTranslation('calendar')
  const { month, range } = formatRange(monday, formatLocale(i18n.language))
  // `enabled` has to be checked in the click handler too, because `aria-disabled` alone does not
  // stop a click.
  const arrows = [
    { weeks: -1, sign: '‹', label: t('prevWeek'), enabled: canPrev },
    { weeks: 1, sign: '›', label: t('nextWeek'), enabled: canNext },
  ]

  // The label is a live region read as a whole, so a step announces the month, the days and the
  // badges together.
  return (
    <div className="cal-toolbar">
      <div className="cal-arrows">
        {arrows.map(({ weeks, sign, label, enabled }) => (
          <button
            key={weeks}
            type="button"
            // At the last week it keeps the focus, which a disabled button would lose.
            aria-disabled={!enabled}
            {...tipLabel(label)}
            onClick={() => enabled && onStep(weeks)}
          >
            <span aria-hidden>{sign}</span>
          </button>
        ))}
      </div>
      <p className="cal-week-label" aria-live="polite" aria-atomic>
        <span className="cal-month serif ellipsis">{`${month} `}</span>
        <span>{`${range} `}</span>
        {hiddenEvents > 0 && (
          <span className="badge brass">{t('moreEvents', { count: hiddenEvents })}</span>
        )}{' '}
        {hiddenRecordings > 0 && (
          <span className="badge brass">{t('recordingsMore', { count: hiddenRecordings })}</span>
        )}
      </p>
      {children}
    </div>
  )
}
