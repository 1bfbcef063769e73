/*
 * Checks the two pure functions behind the connect form: the one that builds a request from the
 * typed fields, and the one that names the usage event for an answer.
 */
import type { CalendarConnectResponse } from '@kelo/validation'
import { expect, test } from 'vitest'
import { calendarConnectTelemetryEvent, connectRequestOf, EMPTY_FORM } from './connectForm.ts'

test('a request has the shown method’s fields, trimmed except for the credentials', () => {
  const typed = { name: ' ', url: ' feed ', serverUrl: ' dav ', username: ' a ', password: ' b ' }
  const account = { ...typed, transport: 'caldav', name: ' Work ' } as const

  // The strict comparison also fails on a key that is present but undefined, so a blank name has
  // to be left out of the request altogether.
  expect(connectRequestOf({ ...typed, transport: 'ics' })).toStrictEqual({
    transport: 'ics',
    url: 'feed',
  })
  expect(connectRequestOf(account)).toStrictEqual({
    transport: 'caldav',
    serverUrl: 'dav',
    username: ' a ',
    password: ' b ',
    name: 'Work',
  })
  expect(connectRequestOf({ ...EMPTY_FORM, url: ' ' })).toBeNull()
  // A single missing credential is enough for null, though the other fields are filled.
  expect(connectRequestOf({ ...account, password: '' })).toBeNull()
})

// `too_large` has no event of its own and so falls back to the general one.
test.each<[CalendarConnectResponse, string | null]>([
  [{ status: 'connected', connectionId: 'c1', name: 'Work', alreadyConnected: true }, null],
  [{ status: 'error', reason: 'redirect_blocked' }, 'calendar_connect_failed_address'],
  [{ status: 'error', reason: 'too_large' }, 'calendar_connect_failed_other'],
])('the answer %o is counted as %s', (answer, event) => {
  expect(calendarConnectTelemetryEvent('ics', answer)).toBe(event)
})
