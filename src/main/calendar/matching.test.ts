import type { CalendarOccurrence } from '@kelo/validation'
import { expect, test } from 'vitest'
import { findOverlap } from './matching.ts'

const at = (time = '') => `2026-03-10T${time}Z`

/** An event whose id is its "10:00-11:00". */
function event(times: string, overrides: Partial<CalendarOccurrence> = {}): CalendarOccurrence {
  const [start, end] = times.split('-')
  return {
    connectionId: 'c',
    eventId: times,
    title: '',
    startUtc: at(start),
    endUtc: at(end),
    isAllDay: false,
    status: 'confirmed',
    showAs: 'busy',
    attendees: [],
    attendeeCount: 0,
    ...overrides,
  }
}

/** The winner's id, which must not depend on the order of the events. */
function match(times: string, events: CalendarOccurrence[]): string | undefined {
  const [start, end = start] = times.split('-')
  const span = { start: Date.parse(at(start)), end: Date.parse(at(end)) }
  expect(findOverlap(span, events.toReversed())).toBe(findOverlap(span, events))
  return findOverlap(span, events)?.eventId
}

test.each([
  ['10:00-11:00', '10:30-12:00', '10:30-12:00'],
  ['10:00-11:00', '10:31-12:01', undefined],
  ['10:00-11:00', '10:30-10:30', undefined],
  ['10:00-11:00', '10:00-10:20 10:20-11:00', '10:20-11:00'],
  ['10:00-11:00', '10:00-10:10 10:35-12:35', '10:00-10:10'],
  ['10:00-11:00', '09:00-10:30 10:30-12:00', '10:30-12:00'],
  ['13:55', '14:00-14:30', '14:00-14:30'],
  ['13:54:59', '14:00-14:30', undefined],
  ['14:29', '14:00-14:30', '14:00-14:30'],
  ['14:30', '14:00-14:30', undefined],
  ['14:10', '13:00-14:30 14:12-15:00', '13:00-14:30'],
  ['14:10', '13:00-15:00 14:00-14:30', '14:00-14:30'],
  ['14:10-14:05', '14:00-14:30', '14:00-14:30'],
])('%s among %s belongs to %s', (times, events, expected) => {
  const candidates = events.split(' ').map((each) => event(each))
  expect(match(times, candidates)).toBe(expected)
})

test("passes over events that do not take the user's time, and settles a tie by id", () => {
  const events = [
    event('10:00-11:00', { eventId: 'a', isAllDay: true }),
    event('10:00-11:00', { eventId: 'b', showAs: 'free' }),
    event('10:00-11:00', { eventId: 'c', status: 'declined' }),
    event('10:00-11:00', { eventId: 'd', status: 'tentative' }),
    event('10:00-11:00', { eventId: 'e' }),
  ]
  expect(match('10:00-11:00', events)).toBe('d')
})

test('an invitation without an answer gives way to whatever the user has agreed to', () => {
  const own = () => new Set(['me@example.com'])
  const invitation = (id: string, times: string, responseStatus: 'accepted' | 'needsAction') =>
    event(times, { eventId: id, attendees: [{ email: 'Me@example.com', responseStatus }] })
  const accepted = invitation('z', '10:00-10:40', 'accepted')
  const strange = invitation('a', '10:00-11:00', 'needsAction')
  const toTeam = event('10:00-11:00', {
    eventId: 'b',
    attendees: [{ email: 'team@example.com', responseStatus: 'accepted' }],
  })
  const span = { start: Date.parse(at('10:00')), end: Date.parse(at('11:00')) }

  expect(findOverlap(span, [strange, accepted], own)?.eventId).toBe('z')
  expect(findOverlap(span, [strange, event('10:00-10:40')], own)?.eventId).toBe('10:00-10:40')
  expect(findOverlap(span, [strange, toTeam, accepted], own)?.eventId).toBe('z')
  expect(findOverlap(span, [strange, toTeam], own)?.eventId).toBe('b')
  expect(findOverlap(span, [strange, toTeam], () => new Set(['']))?.eventId).toBe('b')
  expect(findOverlap(span, [strange], own)?.eventId).toBe('a')

  const claiming = event('10:00-11:00', {
    eventId: 'claiming',
    attendees: [
      { email: 'me@home', responseStatus: 'accepted' },
      { email: 'me@c', responseStatus: 'needsAction' },
    ],
  })
  const ownIn = (connectionId: string) => new Set([`me@${connectionId}`, 'me@home'])
  expect(findOverlap(span, [claiming, event('10:00-10:40')], ownIn)?.eventId).toBe('10:00-10:40')
})
