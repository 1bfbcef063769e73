/*
 * Picks the popover that fits the selected calendar block, and keeps the picker for existing
 * meetings alongside it. A recording and a linked synthetic event get the recording popover; other
 * events get the event popover, with attach actions where `canAttach` allows them. The picker's
 * event is held in the outer component, because choosing that action closes the popover, and state
 * kept inside it would be lost.
 */
import { Icon } from '@kelo/ui'
import type { CalendarOccurrence } from '@kelo/validation'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { type ConnectionById, itemKey } from '../grid/gridItems.ts'
import { ExistingMeetingPickerModal } from '../links/ExistingMeetingPickerModal.tsx'
import { attachPrefill, canAttach } from './attach.ts'
import { CalendarEventPopover } from './CalendarEventPopover.tsx'
import { RecordingPopover } from './RecordingPopover.tsx'
import type { Selection } from './useWeekSelection.ts'
import './popovers.css'

interface SharedProps {
  connectionById: ConnectionById
  now: Date
  onClose: () => void
}

interface ItemPopoverProps extends SharedProps, Selection {
  onPickMeeting: (event: CalendarOccurrence) => void
}

function ItemPopover(props: ItemPopoverProps) {
  const { item, anchor, connectionById, now, onClose, onPickMeeting } = props
  const { t } = useTranslation('calendar')
  const { attachFileToEvent } = useAppActions()
  const meetings = useAppState((state) => state.meetings)
  const card = { anchor, onClose }

  // The hooks all stand above this return, so they run in the same order whatever the item's kind.
  if (item.kind === 'recording') return <RecordingPopover {...card} recording={item.recording} />

  const { event } = item
  // Both conditions count: a synthetic event without a linked id has nothing to open, and goes on
  // to the event popover.
  if (event.synthetic && event.linkedMeetingId) {
    const { linkedMeetingId: id, title, startUtc, endUtc } = event
    const snapshotInterval = { id, title, startUtc, endUtc, approximate: false }
    return <RecordingPopover {...card} recording={snapshotInterval} variant="snapshot" />
  }

  // Wraps an action so that the popover closes before it runs.
  const closeAnd = (action: () => void) => () => {
    onClose()
    action()
  }
  const attachActions = (
    <>
      <button
        type="button"
        className="btn primary sm"
        onClick={closeAnd(() => attachFileToEvent(attachPrefill(event)))}
      >
        <Icon name="clip" size={14} />
        {t('attach.file')}
      </button>
      <button type="button" className="link-btn" onClick={closeAnd(() => onPickMeeting(event))}>
        {t('attach.existing')}
      </button>
    </>
  )
  return (
    <CalendarEventPopover
      {...card}
      event={event}
      connection={connectionById.get(event.connectionId)}
      footer={canAttach(event, meetings, now) && attachActions}
    />
  )
}

/** The popover of the selected block, and the picker that outlives it. */
export function SelectionPopover({
  selection,
  ...shared
}: SharedProps & { selection?: Selection }) {
  // Set when the user asks for an existing meeting, and cleared when the picker closes. By then
  // `selection` may be gone.
  const [pickerEvent, setPickerEvent] = useState<CalendarOccurrence | null>(null)

  // The key gives each selected item a popover of its own, so an unlink error shown for one event
  // does not carry over to the next.
  return (
    <>
      {selection && (
        <ItemPopover
          key={itemKey(selection.item)}
          {...selection}
          {...shared}
          onPickMeeting={setPickerEvent}
        />
      )}
      {pickerEvent && (
        <ExistingMeetingPickerModal event={pickerEvent} onClose={() => setPickerEvent(null)} />
      )}
    </>
  )
}
