/*
 * Shows the calendar connections and a switch for the user's own recordings, whose value is read
 * from the app state and changed through an action.
 */
import { useTranslation } from 'react-i18next'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { CalendarConnectionsList } from '../calendar/connections/CalendarConnectionsList.tsx'
import { RowGroup, SwitchRow } from './Row.tsx'

/** Calendars belong to the device, so this is the same for a guest and for an account. */
export function CalendarsSection({ onAddCalendar }: { onAddCalendar?: () => void }) {
  // Keys without a prefix are looked up in «settings», the first namespace; those of «calendar»
  // need their prefix.
  const { t } = useTranslation(['settings', 'calendar'])
  const { setShowMyRecordings } = useAppActions()
  const showMyRecordings = useAppState((state) => state.showMyRecordings)

  return (
    <>
      <CalendarConnectionsList onAddClick={onAddCalendar} />
      <RowGroup>
        <SwitchRow
          title={t('calendars.showMyRecordings')}
          sub={t('calendars.showMyRecordingsSub')}
          on={showMyRecordings}
          flip={() => setShowMyRecordings(!showMyRecordings)}
        />
      </RowGroup>
      <p className="set-hint">{t('calendar:connections.deviceNote')}</p>
    </>
  )
}
