/*
 * Lets the user choose an event of one day for a meeting and sends the link. The day's events are
 * read from the native calendar, sorted by their nearness to the meeting's start and shown as
 * options; the choice is held as a reference until it is confirmed. useMeetingChange then carries
 * the request and tells whether it is under way or has failed. The day is formatted in UTC because
 * a date without a time is parsed as midnight UTC, which is still the day before in zones west of
 * it.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import type { CalendarOccurrence } from '@kelo/validation'
import { useCallback, useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { NativeCalendar } from '../../../../../shared/api/index.ts'
import { formatLocale } from '../../../i18n/i18n.ts'
import { useSaid } from '../../../lib/speech.ts'
import { useAppState } from '../../../state/useApp.ts'
import { calendarColors } from '../calSlot.ts'
import { useCalendarConnections } from '../data/useCalendarConnections.ts'
import { useCalendarList } from '../data/useCalendarList.ts'
import { useMeetingChange } from '../data/useMeetingChange.ts'
import { eventTitle } from '../formats.ts'
import { eventKey, isSameEvent, linkOf, refOf } from '../week/eventRef.ts'
import {
  formatTimeRange,
  itemStartMs,
  shouldApplyEventTime,
  sortByProximity,
} from './meetingCalendarLink.ts'
import { PickerList, PickerOption } from './PickerList.tsx'
import { RequestDialog } from './RequestDialog.tsx'

/**
 * Indexed directly with the failure from useMeetingChange, so a new kind of failure needs an entry
 * here.
 */
const FAILURE_TEXTS = {
  missing: 'errorEventMissing',
  taken: 'errorEventTaken',
  other: 'errorGeneric',
} as const

interface EventPickerModalProps {
  meeting: ListedMeeting
  /** The local day to list, "YYYY-MM-DD". */
  dayIso: string
  onClose: () => void
}

/**
 * A component of its own, so its hooks run, and the empty result is announced, just when the day
 * turns out to have no events.
 */
function NoEvents() {
  const { t } = useTranslation('meetingDetail', { keyPrefix: 'calendarLink' })
  // An empty list proves that no calendar is connected only once it has loaded without failure, so
  // the hint to connect one waits for that.
  const { items, loading, failed } = useCalendarConnections()
  useSaid(t('pickerEmpty'))

  return (
    <div className="cal-picker-note">
      <p>{t('pickerEmpty')}</p>
      {items.length === 0 && !loading && !failed && (
        <p className="set-hint">{t('pickerConnectHint')}</p>
      )}
    </div>
  )
}

/** Links the meeting to an event of its day. An event carries one item, so a taken one is not offered. */
export function EventPickerModal({ meeting, dayIso, onClose }: EventPickerModalProps) {
  const { t, i18n } = useTranslation('meetingDetail', { keyPrefix: 'calendarLink' })
  const meetings = useAppState((state) => state.meetings)
  const { send, busy, failure } = useMeetingChange(onClose)
  const current = linkOf(meeting)
  // Starts at the present link, which marks that event in the list. Confirming stays off until a
  // different one is chosen.
  const [selected, setSelected] = useState(current)
  const messageId = useId()
  // Remains the same function until the day changes, so its identity stands for the day that is
  // read.
  const readDay = useCallback(
    async (calendar: NativeCalendar) =>
      (await calendar.listEventsForDay({ dateIso: dayIso })).occurrences,
    [dayIso],
  )
  const events = useCalendarList('listEventsForDay', readDay)
  // Without its weekday, whose form after «за» is not the one that formatting gives.
  const dayLabel = new Date(dayIso).toLocaleDateString(formatLocale(i18n.language), {
    day: 'numeric',
    month: 'long',
    timeZone: 'UTC',
  })

  function option(event: CalendarOccurrence) {
    const isCurrent = isSameEvent(event, current)
    // The list of meetings includes this one. Without the isCurrent check, its own event would be
    // shown as taken by itself and be disabled.
    const holder = isCurrent ? undefined : meetings.find((item) => isSameEvent(linkOf(item), event))
    return (
      <PickerOption
        key={eventKey(event)}
        lead={
          <>
            <span className="dot" style={calendarColors(event.connectionId)} />
            <span className="cal-picker-time">
              {event.isAllDay ? t('allDay') : formatTimeRange(event)}
            </span>
          </>
        }
        title={eventTitle(event.title)}
        detail={holder && t('takenBy', { title: holder.title })}
        badge={isCurrent ? t('pickerCurrent') : undefined}
        selected={isSameEvent(event, selected)}
        disabled={busy || holder !== undefined}
        onSelect={() => setSelected(refOf(event))}
      />
    )
  }

  // The order counts: an empty list means a day without events only after failure and loading are
  // ruled out.
  function body() {
    if (events.failed) {
      return (
        <p className="notice danger" role="alert">
          {t('pickerLoadError')}
        </p>
      )
    }
    if (events.loading) {
      return (
        <p className="cal-picker-note" role="status">
          <span className="spinner" /> {t('pickerLoading')}
        </p>
      )
    }
    if (events.items.length === 0) return <NoEvents />
    return (
      <PickerList label={t('pickerTitle')}>
        {sortByProximity(events.items, itemStartMs(meeting)).map(option)}
      </PickerList>
    )
  }

  function link() {
    if (!selected) return
    // When the time is not to be taken over this is false, and spreading false adds nothing, so
    // the field is absent from the request instead of being sent as false.
    const takesTime = shouldApplyEventTime(meeting) && { applyEventTime: true }
    // The promise is not awaited; the dialog follows the request through busy and failure.
    void send('linkMeeting', { meetingId: meeting.id, ...selected, ...takesTime })
  }

  return (
    <RequestDialog
      busy={busy}
      error={failure && t(FAILURE_TEXTS[failure])}
      title={t('pickerTitle')}
      describedBy={messageId}
      confirmLabel={t('pickerConfirm')}
      canConfirm={selected !== null && !isSameEvent(selected, current)}
      onConfirm={link}
      onClose={onClose}
    >
      <p id={messageId} className="sub">
        {t('pickerDescription', { day: dayLabel })}
      </p>
      {body()}
    </RequestDialog>
  )
}
