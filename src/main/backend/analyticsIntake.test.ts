/*
 * Joins a real `AnalyticsClient` to the test cloud's backend client, to check which answers keep a
 * batch queued and under which account each event is finally booked.
 */
import { expect, test } from 'vitest'
import { signedInCloud } from '../../../test/support/backend/testCloud.ts'
import { AnalyticsClient } from '../analytics/analyticsClient.ts'

const INTAKE = 'POST /analytics/events'

async function setUp() {
  const cloud = await signedInCloud()
  const analytics = new AnalyticsClient({
    send: (body, token) => cloud.client.sendAnalytics(body, token),
    getToken: () => cloud.client.currentAccessToken(),
    getContext: () => ({ appVersion: '1.2.0', os: 'darwin', osVersion: '15.1.1', arch: 'arm64' }),
    settings: { isEnabled: () => true, getInstallId: () => undefined, setInstallId() {} },
  })
  // Without this link the analytics client would not hear of a coming sign-in, which the second
  // test relies on.
  cloud.onBeforeAuthChange.mockImplementation(() => analytics.beforeAuthChange())
  const received = () => cloud.backend.events().map(({ name, account }) => [name, account])
  return { ...cloud, analytics, received }
}

test.each([
  [400, false],
  [401, false],
  [408, true],
  [429, true],
  [500, true],
])('after a %i, keeps the batch: %s', async (status, isKept) => {
  const { backend, analytics } = await setUp()
  backend.once(INTAKE).answer(status)
  analytics.track('calendar_connected_ics')
  await analytics.flush()

  expect(analytics.hasPending()).toBe(isKept)
  // Analytics bypasses the authorization layer, so a 401 costs the batch and never spends a
  // refresh.
  expect(backend.requests('POST /auth/refresh')).toEqual([])
})

test('delivers each event once after an outage, and none under a later sign-in', async () => {
  const { backend, analytics, received, signIn, anna, boris } = await setUp()
  analytics.track('calendar_connected_ics')
  const held = backend.once(INTAKE).hold()
  const unanswered = analytics.flush()
  // Going offline before the request has arrived would test an unsent batch instead of one whose
  // answer is lost.
  await held.arrived
  backend.goOffline()
  await unanswered
  backend.goOnline()

  analytics.track('calendar_connected_caldav')
  backend.once(INTAKE).reset()
  await signIn(boris)
  await expect.poll(() => analytics.hasPending()).toBe(true)
  analytics.track('calendar_limit_reached')
  await analytics.flush()
  await analytics.flush()

  // The event still queued when Boris signs in arrives without an account; only the one tracked
  // afterwards is his.
  expect(received()).toEqual([
    ['calendar_connected_ics', anna.email],
    ['calendar_connected_caldav', null],
    ['calendar_limit_reached', boris.email],
  ])
})
