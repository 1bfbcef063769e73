/*
 * Puts the calendar screen together from hooks that each own one concern, and holds no state
 * itself. The current time leads to the shown week, the week to its events, and events and hidden
 * calendars to the laid-out blocks and bars. Those go to the grid, whose selection feeds the
 * popover. Connections are read separately from events, so loading, failure and retry are each
 * combined from the two.
 */
import { Icon } from '@kelo/ui'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { AnnouncementStripSlot } from '../../announcements/Announcements.tsx'
import { ConnectionNotice } from './connections/ConnectionNotice.tsx'
import { useCalendarConnections } from './data/useCalendarConnections.ts'
import { useCalendarEvents } from './data/useCalendarEvents.ts'
import { useHiddenCalendars } from './data/useHiddenCalendars.ts'
import { WeekGrid } from './grid/WeekGrid.tsx'
import { SelectionPopover } from './popovers/SelectionPopover.tsx'
import { useWeekSelection } from './popovers/useWeekSelection.ts'
import { CalendarsMenu } from './toolbar/CalendarsMenu.tsx'
import { CalendarToolbar } from './toolbar/CalendarToolbar.tsx'
import { useNow } from './useNow.ts'
import { useWeekLayout } from './useWeekLayout.ts'
import { useWeekNavigation } from './useWeekNavigation.ts'
import './calendar.css'

/** One week of the connected calendars' events, beside the user's own recordings and notes. */
export function Calendar({ onAddCalendar }: { onAddCalendar: () => void }) {
  const { t } = useTranslation('calendar')
  const now = useNow()
  const { week, soughtId, highlightId, endHighlight, canPrev, canNext, step } =
    useWeekNavigation(now)

  const connections = useCalendarConnections()
  const events = useCalendarEvents(week)
  // While the list is loading or has failed, useHiddenCalendars gets undefined instead of the
  // items. An incomplete list would otherwise look as if calendars had been deleted, and their
  // hidden state would be forgotten.
  const isListCurrent = !connections.loading && !connections.failed
  const { hidden, toggle } = useHiddenCalendars(isListCurrent ? connections.items : undefined)
  // Keeps the same map until the list changes, so the minute tick hands the grid and the popover
  // an unchanged one.
  const connectionById = useMemo(
    () => new Map(connections.items.map((connection) => [connection.connectionId, connection])),
    [connections.items],
  )

  const { items, timed, allDay } = useWeekLayout(week, events.items, hidden, soughtId)
  // The selection is tied to the laid-out items, so when a block leaves the week its popover
  // closes too.
  const { selection, select, deselect } = useWeekSelection(week, items)
  const loading = connections.loading || events.loading
  const failed = connections.failed || events.failed
  // Judges what is drawn, so a week whose calendars are all hidden is blank as well. Blank while
  // loading shows the skeleton; blank after a successful read shows the empty message. A week that
  // already has blocks keeps them during another read.
  const isBlank = timed.segments.length === 0 && allDay.bars.length === 0

  // Both are read again, since the one failure message doesn't tell which of the two reads failed.
  function retry() {
    connections.refetch()
    events.refetch()
  }

  return (
    <div className="calendar">
      <header className="calendar-header">
        <h1>{t('title')}</h1>
      </header>
      <AnnouncementStripSlot />

      <CalendarToolbar
        monday={week.startLocal}
        hiddenEvents={timed.hiddenEvents}
        hiddenRecordings={timed.hiddenRecordings}
        canPrev={canPrev}
        canNext={canNext}
        onStep={step}
      >
        <CalendarsMenu
          connections={connections.items}
          hiddenIds={hidden}
          onToggleCalendar={toggle}
          onAddCalendar={onAddCalendar}
        />
      </CalendarToolbar>

      {failed && (
        <div className="notice danger calendar-failure" role="alert">
          <Icon name="alert" size={16} />
          <p>{t('loadFailed')}</p>
          <button type="button" className="link-btn" onClick={retry}>
            {t('retry')}
          </button>
        </div>
      )}
      <ConnectionNotice connections={connections.items} onRefreshed={connections.refetch} />

      <div className="calendar-week card">
        {isBlank && !loading && !failed && (
          <p className="calendar-empty" role="status">
            {t('weekEmpty')}
          </p>
        )}
        <WeekGrid
          week={week}
          now={now}
          segments={timed.segments}
          allDay={allDay}
          connectionById={connectionById}
          loading={loading}
          showSkeleton={loading && isBlank}
          highlightId={highlightId}
          onHighlightEnd={endHighlight}
          onSelect={select}
        />
      </div>

      <SelectionPopover
        selection={selection}
        connectionById={connectionById}
        now={now}
        onClose={deselect}
      />
    </div>
  )
}
