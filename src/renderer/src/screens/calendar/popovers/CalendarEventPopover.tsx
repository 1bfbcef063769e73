/*
 * Fills a details card for one calendar event: its time, its calendar, the linked item, the
 * event's details and the actions below. The linked item is looked up in the app state, and its
 * row and the unlink button depend on that one result, so they come and go together. Opening the
 * item closes the card, while unlinking leaves it open and moves the focus to the close button.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { BUSY_BUTTON } from '@kelo/ui'
import type { CalendarConnectionSummary } from '@kelo/validation'
import { type ReactNode, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { ErrorLine } from '../../../components/ErrorLine.tsx'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import { formatLocale } from '../../../i18n/i18n.ts'
import { findMeeting } from '../../../state/meetings/meetingList.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { displayDomain } from '../connections/displayDomain.ts'
import { useMeetingChange } from '../data/useMeetingChange.ts'
import { eventTitle, formatAllDayDates, formatDayAndTimes } from '../formats.ts'
import type { GridEvent } from '../week/mergeLinkedMeetings.ts'
import { lengthInMinutes } from '../week/time.ts'
import { type CardProps, DetailRow, DetailsCard } from './DetailsCard.tsx'
import { EventDetails } from './EventDetails.tsx'

interface CalendarEventPopoverProps extends CardProps {
  event: GridEvent
  /**
   * Without a connection the row that names the calendar is left out.
   */
  connection?: CalendarConnectionSummary
  /**
   * The caller's own actions, which stand above the unlink button.
   */
  footer?: ReactNode
}

/**
 * Only the kind `note` gets the note's icon and words; any other kind is presented as a recording.
 */
function LinkedRow({ meeting, onOpen }: { meeting: ListedMeeting; onOpen: () => void }) {
  const { t } = useTranslation('calendar')
  const isNote = meeting.kind === 'note'

  return (
    <DetailRow icon={isNote ? 'doc' : 'mic'} className="cal-linked">
      <div>
        <span className="cal-linked-kind">
          {t(isNote ? 'linked.kind.note' : 'linked.kind.recording')}
        </span>
        <span className="ellipsis" {...tipIfClipped(meeting.title)}>
          {meeting.title}
        </span>
      </div>
      <button type="button" className="btn primary sm" onClick={onOpen}>
        {t('linked.open')}
      </button>
    </DetailRow>
  )
}

function UnlinkFooter({ meetingId, onUnlinked }: { meetingId: string; onUnlinked: () => void }) {
  const { t } = useTranslation('calendar')
  // `onUnlinked` runs when the change has gone through. After a failure the button stays for
  // another try, with the error under it.
  const { send, busy, failure } = useMeetingChange(onUnlinked)

  // The busy attributes are spread last, so whatever they set wins over the props before them.
  return (
    <div className="cal-card-footer">
      <button
        type="button"
        className="link-btn"
        onClick={() => send('unlinkMeeting', { meetingId })}
        {...(busy && BUSY_BUTTON)}
      >
        {t('linked.remove')}
      </button>
      <ErrorLine text={failure && t('linked.removeFailed')} />
    </div>
  )
}

/** What the calendar knows about an event, and the meeting or note that is linked to it. */
export function CalendarEventPopover(props: CalendarEventPopoverProps) {
  const { event, connection, footer, anchor, onClose } = props
  const { t, i18n } = useTranslation('calendar')
  const { openMeeting } = useAppActions()
  // The event may carry an id for which the state holds no meeting. The popover then looks like
  // that of an unlinked event, with no row and no unlink button.
  const linkedMeeting = useAppState((state) => findMeeting(state, event.linkedMeetingId ?? null))
  // `DetailsCard` puts this ref on its close button, which is there with or without a link.
  const closeButton = useRef<HTMLButtonElement>(null)

  const locale = formatLocale(i18n.language)
  // Both branches give a pair of when and how long: an all-day event has dates and a fixed phrase,
  // a timed one its day and times and a length in minutes.
  const [when, length] = event.isAllDay
    ? [formatAllDayDates(event, locale), t('allDay')]
    : [formatDayAndTimes(event, locale), t('detail.duration', { minutes: lengthInMinutes(event) })]

  return (
    <DetailsCard
      anchor={anchor}
      onClose={onClose}
      closeRef={closeButton}
      title={eventTitle(event.title)}
      when={
        <>
          {when} · <span className="cal-length">{length}</span>
        </>
      }
    >
      {connection && (
        <DetailRow icon="calendar">
          <span className="ellipsis" {...tipIfClipped(connection.host)}>
            {connection.name} · {displayDomain(connection.host)}
          </span>
        </DetailRow>
      )}
      {linkedMeeting && (
        <LinkedRow
          meeting={linkedMeeting}
          onOpen={() => {
            // The card closes first, so it does not stay behind over the meeting that opens.
            onClose()
            openMeeting(linkedMeeting.id)
          }}
        />
      )}
      <EventDetails event={event} />
      {footer && <div className="cal-card-footer">{footer}</div>}
      {linkedMeeting && (
        // The pressed button goes with the link, and the focus must not fall out of the popover.
        <UnlinkFooter
          meetingId={linkedMeeting.id}
          onUnlinked={() => closeButton.current?.focus()}
        />
      )}
    </DetailsCard>
  )
}
