/*
 * Draws a chip with the linked event's title and time, and runs the menu and the picker that
 * change the link. The mode is one value, so the menu and the picker are never open together: a
 * click opens the menu, and a choice there leads back to rest or on to the picker. Unlinking is
 * sent from here, while linking is sent by the picker.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { tipIfClipped } from '../../../components/tooltip/tip.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { useMeetingChange } from '../data/useMeetingChange.ts'
import { eventTitle } from '../formats.ts'
import { linkOf } from '../week/eventRef.ts'
import { EventChipMenu } from './EventChipMenu.tsx'
import { EventPickerModal } from './EventPickerModal.tsx'
import { formatTimeRange, itemDayIso } from './meetingCalendarLink.ts'

/**
 * The anchor exists only with an open menu. It is the chip's rectangle as measured at the click
 * and does not follow the chip afterwards.
 */
type Mode = { name: 'rest' | 'picking' } | { name: 'menu'; anchor: DOMRect }

/** Shows the event that a meeting or note is linked to, and changes it. Give it a key per item. */
export function MeetingEventChip({ meeting }: { meeting: ListedMeeting }) {
  const { t } = useTranslation('meetingDetail', { keyPrefix: 'calendarLink' })
  const { requestSignIn } = useAppActions()
  const signedIn = useAppState((state) => state.signedIn)
  const chip = useRef<HTMLButtonElement>(null)
  const [mode, setMode] = useState<Mode>({ name: 'rest' })
  const rest = () => setMode({ name: 'rest' })
  // The picker has its own useMeetingChange, so the busy state and the failure shown on the chip
  // come from unlinking.
  const { send, busy, failure, forgetFailure } = useMeetingChange()

  const dayIso = itemDayIso(meeting)
  // An item without a day has no events to offer. This return has to stay below the hooks, whose
  // number must not change between renders.
  if (!dayIso) return null

  const { id: meetingId, plannedStartUtc: startUtc, plannedEndUtc: endUtc } = meeting
  // An event's id without its calendar's leads to no event.
  const isLinked = Boolean(linkOf(meeting)?.connectionId)
  // Deleting a calendar leaves its links, without their titles.
  const title = isLinked ? eventTitle(meeting.calendarEventTitle) : t('noEvent')

  function pickEvent() {
    // The menu has already closed by now, so the chip is left at rest and the picker does not
    // open.
    if (!signedIn) return requestSignIn()
    // Takes away the message of an earlier failed unlink before the picker opens.
    forgetFailure()
    setMode({ name: 'picking' })
  }

  return (
    <>
      <button
        ref={chip}
        type="button"
        className="chip event-chip"
        aria-haspopup="menu"
        aria-expanded={mode.name === 'menu'}
        aria-disabled={busy}
        aria-busy={busy}
        onClick={({ currentTarget }) => {
          // An open menu can be closed even during a request. Opening needs the busy check,
          // because aria-disabled, unlike disabled, does not stop clicks.
          if (mode.name === 'menu') rest()
          else if (!busy) setMode({ name: 'menu', anchor: currentTarget.getBoundingClientRect() })
        }}
      >
        {busy ? <span className="spinner" /> : <Icon name="calendar" size={14} />}
        <span className="ellipsis" {...tipIfClipped(title)}>
          {title}
        </span>{' '}
        {isLinked && startUtc && endUtc && (
          <span className="event-chip-time">{formatTimeRange({ startUtc, endUtc })}</span>
        )}
        <Icon name="chevronDown" size={14} />
      </button>
      {failure && (
        <span className="set-hint set-hint--error" role="alert">
          {t('errorGeneric')}
        </span>
      )}

      {mode.name === 'menu' && (
        <EventChipMenu
          anchor={mode.anchor}
          ignore={chip.current}
          label={title}
          meeting={meeting}
          isLinked={isLinked}
          onPickEvent={pickEvent}
          onUnlink={() => send('unlinkMeeting', { meetingId })}
          onClose={rest}
        />
      )}
      {mode.name === 'picking' && (
        <EventPickerModal meeting={meeting} dayIso={dayIso} onClose={rest} />
      )}
    </>
  )
}
