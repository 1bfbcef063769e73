import type {
  AnalyticsEventName,
  CalendarConnectErrorReason,
  CalendarConnectRequest,
  CalendarConnectResponse,
} from '@kelo/validation'

export type Transport = CalendarConnectRequest['transport']
/** All that is kept of a failure, so nothing that was typed can be echoed back. */
export type ConnectFailure = CalendarConnectErrorReason | 'generic'

/** The fields of both methods stand side by side, and keep their text across a switch. */
export interface ConnectForm {
  transport: Transport
  name: string
  url: string
  serverUrl: string
  username: string
  password: string
}

export const EMPTY_FORM: ConnectForm = {
  transport: 'ics',
  name: '',
  url: '',
  serverUrl: '',
  username: '',
  password: '',
}

/** The request of the shown method, or null while one of its fields is empty. */
export function connectRequestOf(form: ConnectForm): CalendarConnectRequest | null {
  const { transport, username, password } = form
  const name = form.name.trim()
  const named = name === '' ? {} : { name }
  if (transport === 'ics') {
    const url = form.url.trim()
    return url ? { transport, url, ...named } : null
  }
  const serverUrl = form.serverUrl.trim()
  return serverUrl && username && password
    ? { transport, serverUrl, username, password, ...named }
    : null
}

type CalendarTelemetryEvent = Extract<AnalyticsEventName, `calendar_${string}`>

const FAILURE_EVENTS: Partial<Record<CalendarConnectErrorReason, CalendarTelemetryEvent>> = {
  limit_reached: 'calendar_limit_reached',
  invalid_credentials: 'calendar_connect_failed_auth',
  invalid_url: 'calendar_connect_failed_address',
  insecure_url: 'calendar_connect_failed_address',
  blocked_address: 'calendar_connect_failed_address',
  redirect_blocked: 'calendar_connect_failed_address',
}

/** The usage event for an attempt; none for a calendar that was connected already. */
export function calendarConnectTelemetryEvent(
  transport: Transport,
  answer: CalendarConnectResponse | null,
): CalendarTelemetryEvent | null {
  if (answer?.status === 'connected') {
    return answer.alreadyConnected ? null : `calendar_connected_${transport}`
  }
  return (answer && FAILURE_EVENTS[answer.reason]) ?? 'calendar_connect_failed_other'
}
