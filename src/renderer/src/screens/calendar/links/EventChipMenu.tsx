/*
 * Offers what can be done with a meeting's calendar link: linking when there is none, changing or
 * removing it when there is one, and opening the calendar in both cases. Picking and unlinking are
 * left to the parent's callbacks, while opening goes straight to the app's actions.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { useTranslation } from 'react-i18next'
import { FixedMenu, type FixedMenuProps } from '../../../components/menus/FixedMenu.tsx'
import { MenuItem } from '../../../components/menus/MenuItem.tsx'
import { useAppActions } from '../../../state/useApp.ts'
import { isWithinCalendarWindow } from '../week/navigableWeeks.ts'
import { itemStartMs } from './meetingCalendarLink.ts'

interface EventChipMenuProps extends Omit<FixedMenuProps, 'children'> {
  meeting: ListedMeeting
  isLinked: boolean
  onPickEvent: () => void
  onUnlink: () => void
}

/** Why the calendar has no place at which to show the item. */
function openDisabledReason(meeting: ListedMeeting) {
  const startMs = itemStartMs(meeting)
  // Compared with null because 0 is a valid time in milliseconds.
  if (startMs === null) return 'openDisabledNoStart'
  return isWithinCalendarWindow(startMs) ? null : 'openDisabledWindow'
}

export function EventChipMenu(props: EventChipMenuProps) {
  const { meeting, isLinked, onPickEvent, onUnlink, ...menu } = props
  const { t } = useTranslation('meetingDetail', { keyPrefix: 'calendarLink' })
  const { openInCalendar } = useAppActions()
  const reason = openDisabledReason(meeting)

  // The order matters: in the chip, closing sets the mode to rest and picking then sets it to
  // picking. The other way round, the close would undo the step that opens the picker.
  const closeAnd = (action: () => void) => () => {
    menu.onClose()
    action()
  }

  return (
    <FixedMenu {...menu}>
      {!isLinked && <MenuItem icon="plus" label={t('link')} onSelect={closeAnd(onPickEvent)} />}
      <MenuItem
        icon="calendar"
        label={t('openInCalendar')}
        disabledReason={reason && t(reason)}
        onSelect={closeAnd(() => openInCalendar(meeting.id))}
      />
      {isLinked && (
        <>
          <MenuItem icon="edit" label={t('changeEvent')} onSelect={closeAnd(onPickEvent)} />
          <MenuItem icon="x" label={t('unlink')} danger onSelect={closeAnd(onUnlink)} />
        </>
      )}
    </FixedMenu>
  )
}
