/*
 * Runs the adapter's `probe` through the real HTTP client against a feed server, and checks which
 * reason each bad answer turns into.
 */
import { afterAll, expect, test } from 'vitest'
import { startFeedServer } from '../../../../test/support/calendar/feedServer.ts'
import { testNetwork, UNTRUSTED_HOST } from '../../../../test/support/calendar/network.ts'
import { createSafeHttp } from '../net/safeHttp.ts'
import { createIcsAdapter } from './ics.ts'

/**
 * Awaited at the top level, because the table below already calls `serve` for its URLs.
 */
const { serve, close } = await startFeedServer()
afterAll(close)

/**
 * The default body passes the calendar check, so such a row fails for its status or headers.
 */
const answering = (status: number, headers = {}, body = 'BEGIN:VCALENDAR') =>
  serve((response) => response.writeHead(status, headers).end(body))

// 304 is neither a success, a refusal nor a missing page, which leaves `unreachable`.
test.each([
  ['403', answering(403), 'auth'],
  ['410', answering(410), 'not_found'],
  ['304', answering(304), 'unreachable'],
  ['a web page', answering(200, {}, '<html>'), 'not_calendar'],
  ['too much', answering(200, { 'content-length': 2 ** 30 }), 'too_large'],
  ['a way to plain HTTP', answering(302, { location: 'http://example.com' }), 'redirect_blocked'],
  ['a way to loopback', answering(302, { location: 'https://[::1]' }), 'blocked'],
  ['an untrusted certificate', serve(() => {}, UNTRUSTED_HOST), 'unreachable'],
])('a link that answers with %s fails', async (_, url, reason) => {
  const probing = createIcsAdapter(createSafeHttp(testNetwork)).probe({ transport: 'ics', url })
  await expect(probing).rejects.toMatchObject({ name: 'CalendarSyncError', reason })
})
