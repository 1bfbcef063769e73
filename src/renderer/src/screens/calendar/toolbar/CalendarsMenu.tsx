/*
 * Lets the user choose which calendars the grid shows, whether their own recordings show, and
 * offers to add a calendar. The choice of calendars belongs to the parent and arrives as
 * `hiddenIds`, while the recordings switch is read from and written to the app state. The only
 * state kept here is the element that the popover hangs on.
 */
import { Checkbox, Icon } from '@kelo/ui'
import type { CalendarConnectionSummary } from '@kelo/validation'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { AnchoredPopover } from '../../../components/overlay/AnchoredPopover.tsx'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { AddCalendarButton } from '../connections/AddCalendarButton.tsx'
import { displayDomain } from '../connections/displayDomain.ts'

interface CalendarsMenuProps {
  connections: CalendarConnectionSummary[]
  /**
   * Holds the hidden calendars, not the shown ones, so a calendar whose id is absent has its box
   * checked.
   */
  hiddenIds: ReadonlySet<string>
  /**
   * Gets only the id; the parent works out the new state from its own set.
   */
  onToggleCalendar: (connectionId: string) => void
  onAddCalendar: () => void
}

/** The toolbar's button, and under it the choice of what the grid shows. */
export function CalendarsMenu(props: CalendarsMenuProps) {
  const { connections, hiddenIds, onToggleCalendar, onAddCalendar } = props
  const { t } = useTranslation('calendar')
  const { setShowMyRecordings } = useAppActions()
  const showMyRecordings = useAppState((state) => state.showMyRecordings)
  // Doubles as the open flag: null means closed, and an element means open and anchored to it. A
  // second click on the button sets it back to null.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const close = () => setAnchor(null)

  return (
    <>
      <button
        type="button"
        className="chip"
        data-coach="calendar-menu"
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => setAnchor(anchor ? null : currentTarget)}
      >
        {t('calendarsMenu')}
        <Icon name="chevronDown" size={14} />
      </button>

      {anchor && (
        <AnchoredPopover
          anchor={anchor}
          placement="bottom-end"
          className="calendars-menu"
          ariaLabel={t('calendarsMenu')}
          onClose={close}
        >
          {connections.map(({ connectionId, name, host }) => (
            <label key={connectionId} className="menu-item">
              <Checkbox
                checked={!hiddenIds.has(connectionId)}
                onChange={() => onToggleCalendar(connectionId)}
              />
              <span className="menu-label ellipsis" {...tipIfClipped(name)}>
                {name}
              </span>{' '}
              <span className="calendars-menu-host ellipsis" {...tipIfClipped(host)}>
                {displayDomain(host)}
              </span>
            </label>
          ))}
          <label className="menu-item">
            <Checkbox
              checked={showMyRecordings}
              onChange={({ target }) => setShowMyRecordings(target.checked)}
            />
            {t('menu.myRecordings')}
          </label>
          <hr className="menu-sep" />
          <AddCalendarButton
            className="menu-item"
            label={t('addCalendarItem')}
            connectionCount={connections.length}
            onAdd={() => {
              // Ticking a box leaves the menu open for further choices, but this item has to close
              // it explicitly before handing over to the parent.
              close()
              onAddCalendar()
            }}
          />
        </AnchoredPopover>
      )}
    </>
  )
}
