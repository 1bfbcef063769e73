/*
 * Shows a notice for the connections whose status is anything but `connected`, with a refresh
 * button beside those it names. The unhealthy ones are filtered from the props, then go through a
 * hook that holds on to the last non-empty list while the notice closes. Once that list is dropped
 * as well, nothing is rendered.
 */
import { classNames, Icon } from '@kelo/ui'
import type { CalendarConnectionSummary } from '@kelo/validation'
import { useEffect, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { RefreshButton } from './RefreshButton.tsx'

const NAMED_CALENDARS = 2
/** As long as the closing transition of `.cal-notice`. */
const EXIT_MS = 220

/** Gives the list, and once it has emptied, its last content for as long as the exit takes. */
function useExitTransition<Item>(items: Item[]): { items: Item[]; open: boolean } {
  const open = items.length > 0
  const [last, setLast] = useState(items)
  // Setting state while rendering makes React render again at once. The check goes by identity, so
  // a caller must pass the same array until its content changes; a new array on each render would
  // loop. That is why the filter below is memoized.
  if (open && last !== items) setLast(items)

  const isLeaving = !open && last.length > 0
  // If a calendar fails again during the exit, `isLeaving` turns false and the cleanup cancels the
  // timer, so the notice opens again.
  useEffect(() => {
    if (!isLeaving) return
    const timer = setTimeout(() => setLast([]), EXIT_MS)
    return () => clearTimeout(timer)
  }, [isLeaving])

  return { items: open ? items : last, open }
}

interface ConnectionNoticeProps {
  connections: CalendarConnectionSummary[]
  onRefreshed: () => void
}

/** Names the calendars that have stopped updating. */
export function ConnectionNotice({ connections, onRefreshed }: ConnectionNoticeProps) {
  const { t } = useTranslation('calendar')
  const unhealthy = useMemo(
    () => connections.filter(({ status }) => status !== 'connected'),
    [connections],
  )
  const { items, open } = useExitTransition(unhealthy)
  if (items.length === 0) return null

  // With 5 unhealthy calendars two are named and the last line counts 3. With one, this is -1 and
  // the line is left out.
  const unnamed = items.length - NAMED_CALENDARS
  return (
    <div className={classNames('cal-notice', open && 'open')}>
      <div className="notice" role="status">
        <Icon name="alert" size={16} />
        <ul>
          {items.slice(0, NAMED_CALENDARS).map((connection) => (
            <li key={connection.connectionId}>
              <span>{t('reauthNotice', { name: connection.name })}</span>
              <RefreshButton connection={connection} onSettled={onRefreshed} />
            </li>
          ))}
          {unnamed > 0 && <li>{t('reauthNoticeMore', { count: unnamed })}</li>}
        </ul>
      </div>
    </div>
  )
}
