/*
 * Pins how a meeting is placed in time and which placements a week takes. An exact start wins over
 * the date and time text; without one, only a recording with a positive length and readable texts
 * gets a place. Each row overlays its fields on a built meeting.
 */
import type { Meeting } from '@kelo/shared-types'
import { beforeEach, expect, test, vi } from 'vitest'
import { aMeeting } from '../../../../../../test/support/builders.ts'
import { recordingsToIntervals, recordingToInterval } from './recordingIntervals.ts'

const EXACT = { startedAtUtc: '2026-09-16T10:00:00Z' }
const LEGACY = { date: '2026-09-16', time: '10:15 - 11:00' }

// Texts without an offset are read by the local clock, so the zone is fixed first: 10:15 in
// Berlin's summer time is 08:15 UTC.
beforeEach(() => void vi.stubEnv('TZ', 'Europe/Berlin'))

test.each<[Partial<Meeting>, object]>([
  [EXACT, { endUtc: '2026-09-16T10:30:00.000Z', approximate: false }],
  [{ ...EXACT, durationMin: 0 }, { endUtc: '2026-09-16T10:01:00.000Z' }],
  [{ ...EXACT, transcriptStatus: 'error' }, { notTranscribed: true }],
  [{ ...EXACT, kind: 'note' }, { glyph: 'doc' }],
  [
    { ...LEGACY, startedAtUtc: 'soon' },
    { startUtc: '2026-09-16T08:15:00.000Z', approximate: true },
  ],
  // Two real hours, of which the clock shows one.
  [{ date: '2026-10-25', time: '01:30', durationMin: 120 }, { endUtc: '2026-10-25T01:30:00.000Z' }],
])('%o is placed as %o', (fields, interval) => {
  expect(recordingToInterval(aMeeting({ durationMin: 30, ...fields }))).toMatchObject(interval)
})

test.each<Partial<Meeting>>([
  { kind: 'note' },
  { durationMin: 0 },
  { date: '2026-02-31' },
  { time: '25:00' },
])('without an exact start, %o has no place', (fields) => {
  expect(recordingToInterval(aMeeting({ ...LEGACY, durationMin: 30, ...fields }))).toBeNull()
})

test('a week takes what overlaps it, and not what only touches it', () => {
  // Each id is also the local start of an hour: 23:00 on the 18th ends exactly at the week's first
  // midnight and drops out, while 23:30 reaches 00:30 and stays.
  const hours = ['10-18T23:00', '10-18T23:30', '10-25T23:59', '10-26T00:00'].map((id) =>
    aMeeting({ id, startedAtUtc: new Date(`2026-${id}`).toISOString(), durationMin: 60 }),
  )
  const week = [new Date('2026-10-19T00:00'), new Date('2026-10-26T00:00')] as const
  const ids = recordingsToIntervals(hours, ...week).map(({ id }) => id)
  expect(ids).toEqual(['10-18T23:30', '10-25T23:59'])
})
