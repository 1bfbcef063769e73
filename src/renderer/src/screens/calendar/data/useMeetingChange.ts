/*
 * Sends a change to a meeting's event link or schedule through the calendar bridge and tracks its
 * progress. On success the returned meeting replaces the old one in the application's state, and
 * then `onDone` runs. On failure the error is logged and reduced to a code that the caller can
 * show.
 */
import type { Meeting } from '@kelo/shared-types'
import { useState } from 'react'
import type { NativeCalendar } from '../../../../../shared/api/index.ts'
import { type EventLinkFailure, eventLinkFailure } from '../../../lib/errors/eventLinkFailure.ts'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { useAppActions } from '../../../state/useApp.ts'

type ChangeFailure = EventLinkFailure | 'other'

/**
 * An error that is not a known link failure becomes `other`.
 */
const linkErrorCode = (error: unknown): ChangeFailure => eventLinkFailure(error) ?? 'other'

type Operation = 'linkMeeting' | 'unlinkMeeting' | 'updateNoteSchedule'
type Requests = { [Name in Operation]: Parameters<NativeCalendar[Name]>[0] }
type Operations = { [Name in Operation]: (request: Requests[Name]) => Promise<Meeting> }

/**
 * Changes a meeting's link or time, one request at a time. The changed meeting reaches the
 * application's state even when the control that asked has gone by then.
 */
export function useMeetingChange(onDone?: () => void) {
  const { replaceMeeting } = useAppActions()
  const [status, setStatus] = useState<'idle' | 'busy' | ChangeFailure>('idle')

  async function send<Name extends Operation>(operation: Name, request: Requests[Name]) {
    // Typing the bridge by operation name lets the compiler match `request` to whichever `Name`
    // was passed.
    const calendar: Operations | undefined = window.keloCalendar
    // Without a bridge, or during a request, the call is dropped silently and `onDone` does not
    // run.
    if (!calendar || status === 'busy') return
    setStatus('busy')
    try {
      replaceMeeting(await calendar[operation](request))
      setStatus('idle')
      onDone?.()
    } catch (error) {
      logFailure(operation)(error)
      setStatus(linkErrorCode(error))
    }
  }

  return {
    send,
    busy: status === 'busy',
    failure: status === 'idle' || status === 'busy' ? null : status,
    forgetFailure: () => setStatus('idle'),
  }
}
