/*
 * Works the other way round from the event picker: the event is given, and the user chooses the
 * meeting or note to link to it. The candidates come from the app's state by the event's start, so
 * there is no loading step, just a list or a text for an empty day. Confirming sends the same
 * linkMeeting request as the event picker does.
 */
import type { ListedMeeting, Meeting } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import type { CalendarOccurrence } from '@kelo/validation'
import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { dateLabelOf } from '../../../lib/meetings/dateLabel.ts'
import { useAppState } from '../../../state/useApp.ts'
import { useMeetingChange } from '../data/useMeetingChange.ts'
import { eventTitle } from '../formats.ts'
import { isSameEvent, linkOf, refOf } from '../week/eventRef.ts'
import { meetingsAround } from './meetingCalendarLink.ts'
import { PickerList, PickerOption } from './PickerList.tsx'
import { RequestDialog } from './RequestDialog.tsx'

interface ExistingMeetingPickerModalProps {
  event: CalendarOccurrence
  onClose: () => void
}

function KindMark({ kind }: Pick<Meeting, 'kind'>) {
  const { t } = useTranslation('calendar', { keyPrefix: 'existingPicker' })
  // Any kind other than "note" gets the microphone and the meeting's label.
  const isNote = kind === 'note'

  return (
    <span className="ic" role="img" aria-label={t(isNote ? 'kindNote' : 'kindMeeting')}>
      <Icon name={isNote ? 'doc' : 'mic'} size={18} />
    </span>
  )
}

/** Links a meeting or a note of the event's day to the event, away from another one if need be. */
export function ExistingMeetingPickerModal({ event, onClose }: ExistingMeetingPickerModalProps) {
  const { t, i18n } = useTranslation('calendar', { keyPrefix: 'existingPicker' })
  const meetings = useAppState((s) => meetingsAround(s.meetings, Date.parse(event.startUtc)))
  const { send, busy, failure } = useMeetingChange(onClose)
  const [selectedId, setSelectedId] = useState<string>()
  // State holds just the id, and the meeting is looked up anew in each render. One that has
  // dropped out of the list is thus no longer selected and cannot be confirmed. The options can
  // compare by identity, since this is an element of the same array.
  const selected = meetings.find(({ id }) => id === selectedId)
  // Marks the meetings that are already linked to this event. They can be selected, but confirming
  // stays off for them.
  const isLinkedHere = (meeting: ListedMeeting) => isSameEvent(linkOf(meeting), event)
  const messageId = useId()
  const title = t('title', { title: eventTitle(event.title) })

  function link({ id: meetingId }: ListedMeeting) {
    // Here the event's time is requested in every case, whereas the event picker asks
    // shouldApplyEventTime first.
    void send('linkMeeting', { meetingId, ...refOf(event), applyEventTime: true })
  }

  return (
    <RequestDialog
      title={title}
      describedBy={messageId}
      confirmLabel={t('confirm')}
      canConfirm={selected !== undefined && !isLinkedHere(selected)}
      busy={busy}
      error={failure && t(failure === 'missing' ? 'errorEventMissing' : 'errorGeneric')}
      onConfirm={() => selected && link(selected)}
      onClose={onClose}
    >
      {meetings.length === 0 ? (
        <p id={messageId} className="cal-picker-note">
          {t('emptyDay')}
        </p>
      ) : (
        <PickerList label={title}>
          {meetings.map((meeting) => (
            <PickerOption
              key={meeting.id}
              lead={<KindMark kind={meeting.kind} />}
              title={meeting.title}
              detail={[dateLabelOf(meeting, i18n.language), meeting.time]
                .filter(Boolean)
                .join(' · ')}
              badge={isLinkedHere(meeting) ? t('linkedHere') : undefined}
              selected={meeting === selected}
              disabled={busy}
              onSelect={() => setSelectedId(meeting.id)}
            />
          ))}
        </PickerList>
      )}
    </RequestDialog>
  )
}
