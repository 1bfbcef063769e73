/*
 * Leads sharing through its stages, one dialog at a time. A guest sees only the sign-in prompt;
 * others start at the preparing dialog, may step aside to pick a calendar event, and end at the
 * finishing steps once a draft is prepared. Two pieces of state choose the stage.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { useState } from 'react'
import { EventPickerModal } from '../calendar/links/EventPickerModal.tsx'
import { itemDayIso } from '../calendar/links/meetingCalendarLink.ts'
import { GuestPrompt } from './GuestPrompt.tsx'
import { ShareDone } from './ShareDone.tsx'
import { SharePrepare } from './SharePrepare.tsx'
import type { PreparedShare } from './usePreparation.ts'
import './share.css'

interface ShareDraftModalProps {
  meeting: ListedMeeting
  isGuest: boolean
  onClose: () => void
  onSignIn: () => void
  onShared: (recipientCount: number) => void
}

/** Turns a meeting's results into a draft in the user's own mail. Nothing is sent from here. */
export function ShareDraftModal(props: ShareDraftModalProps) {
  const { meeting, isGuest, onClose, onSignIn, onShared } = props
  const [prepared, setPrepared] = useState<PreparedShare | null>(null)
  // Set while the event picker is open. The picker replaces the preparing dialog, which is mounted
  // afresh on return, so its content switches start over.
  const [pickDay, setPickDay] = useState<string | null>(null)

  // Reports the count as soon as the draft is ready, without waiting for the last dialog to be
  // closed.
  function finish(share: PreparedShare) {
    onShared(share.request.recipients.length)
    setPrepared(share)
  }

  if (isGuest) return <GuestPrompt onClose={onClose} onSignIn={onSignIn} />
  if (prepared) return <ShareDone {...prepared} onClose={onClose} />
  if (pickDay) {
    return <EventPickerModal meeting={meeting} dayIso={pickDay} onClose={() => setPickDay(null)} />
  }
  return (
    <SharePrepare
      meeting={meeting}
      onPickEvent={() => setPickDay(itemDayIso(meeting))}
      onClose={onClose}
      onPrepared={finish}
    />
  )
}
