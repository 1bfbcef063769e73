/*
 * Holds the state of the connect form and carries out its submission. The request is derived from
 * the fields on each render and is null while a needed one is empty, which blocks submitting. An
 * attempt is sent, counted as a usage event, and then either reported through `onConnected` or
 * kept as a failure reason.
 */
import type { CalendarConnectRequest } from '@kelo/validation'
import { useState } from 'react'
import { useAppActions } from '../../../state/useApp.ts'
import { calendarBridge } from '../data/calendarBridge.ts'
import {
  type ConnectFailure,
  type ConnectForm,
  calendarConnectTelemetryEvent,
  connectRequestOf,
  EMPTY_FORM,
} from './connectForm.ts'

async function connect(request: CalendarConnectRequest) {
  try {
    return await calendarBridge().connect(request)
  } catch {
    // The message may quote the address, so it is neither shown nor logged.
    return null
  }
}

export function useConnectForm(onConnected: () => void) {
  const { track } = useAppActions()
  const [form, setForm] = useState(EMPTY_FORM)
  const [status, setStatus] = useState<'editing' | 'busy' | ConnectFailure>('editing')
  const busy = status === 'busy'
  const request = connectRequestOf(form)

  // Merges into the latest fields, not those of the render that called it; `submit` relies on this
  // after its await.
  const edit = (change: Partial<ConnectForm>) => setForm((typed) => ({ ...typed, ...change }))

  async function submit() {
    if (busy || !request) return
    setStatus('busy')
    const answer = await connect(request)
    const event = calendarConnectTelemetryEvent(request.transport, answer)
    if (event) track(event)
    // The status stays `busy`, so a further submit is still turned away.
    if (answer?.status === 'connected') return onConnected()

    const isRefusedLogin =
      request.transport === 'caldav' && answer?.reason === 'invalid_credentials'
    // With the password emptied the request becomes null, so a new one must be typed before the
    // next attempt.
    if (isRefusedLogin) edit({ password: '' })
    setStatus(answer?.reason ?? 'generic')
  }

  return {
    form,
    edit,
    submit,
    busy,
    canSubmit: request !== null,
    failure: status === 'editing' || status === 'busy' ? null : status,
  }
}
