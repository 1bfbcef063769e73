/*
 * Checks which calendar event a recording is assigned to, given its interval or the instant at
 * which it starts. Short texts such as "Совет 13:00-14:00" are turned into events on one fixed
 * day, and findOverlap picks among them with the help of a callback that tells which addresses are
 * the user's. The first tables weigh fit in time and the user's answer, the later tests whose
 * calendar an event comes from. One table goes through the event cache and a test database, so
 * that stored events are matched too.
 */
import type { CalendarOccurrence } from '@kelo/validation'
import { expect, test } from 'vitest'
import { openTestStore } from '../../../test/support/archive/testStores.ts'
import { addConnection } from '../../../test/support/facade/cachedEvents.ts'
import { createEventCache, toWindow } from './eventCache.ts'
import { findOverlap } from './matching.ts'
import { createOwnAddresses } from './ownAnswer.ts'

type Answer = CalendarOccurrence['attendees'][number]['responseStatus']

/**
 * Takes seconds as well, as in 13:54:59. A missing time makes an invalid date, on which
 * toISOString throws, so a mistyped case fails loudly.
 */
const at = (time = '') => new Date(`2026-03-10T${time}Z`).toISOString()
/**
 * A single time gives a span of no length, which stands for the press of Record.
 */
const spanOf = ([start, end = start]: string[]) => ({
  start: Date.parse(at(start)),
  end: Date.parse(at(end)),
})

const ME = 'me@example.com'
const KNOWN = () => ({ sure: new Set([ME]) })
const UNKNOWN = () => ({ sure: new Set<string>() })

/** An event with the title and the id "Совет", of "Совет 13:00-14:00". */
function event(text: string, overrides: Partial<CalendarOccurrence> = {}): CalendarOccurrence {
  // The text is cut at spaces and hyphens, so a title can contain neither.
  const [title = '', start, end] = text.split(/[ -]/)
  return {
    connectionId: 'c',
    eventId: title,
    title,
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

/** The user and three others, who have answered this and that. */
function invitation(text: string, own: Answer, connectionId = 'c') {
  // The others give one answer of each kind, so an event's answers are mixed whatever the user's
  // own is.
  const others = (['accepted', 'needsAction', 'declined'] as const).map((responseStatus) => ({
    email: `${responseStatus}@example.com`,
    responseStatus,
  }))
  const attendees = [{ email: ME, responseStatus: own }, ...others]
  return event(text, { attendees, connectionId })
}

const yes = (text: string) => invitation(text, 'accepted')
const open = (text: string) => invitation(text, 'needsAction')
/**
 * The event's own status stays confirmed. The refusal shows only in the attendee entry, and so
 * counts only where the user's address is known.
 */
const no = (text: string) => invitation(text, 'declined')
const alone = (text: string) => event(text)

// Half of the hour is enough and 29 minutes are not: Поздно and Рано each share 29 of 60 and
// nothing is found, while Ретро and Демо share 30 each and the later one wins. The same half
// explains 13:55, which has five of its next ten minutes in Демо, and 13:54:59, which has one
// second less. An event is over at its end, so 14:30 finds nothing.
test.each<[recorded: string, among: CalendarOccurrence[], title: string | undefined]>([
  ['13:00-13:59', [yes('Звонок 13:45-14:00'), open('Совет 13:00-14:00')], 'Совет'],
  ['10:00-11:00', [alone('Обед 10:45-11:15'), open('Планёрка 10:00-11:00')], 'Планёрка'],
  ['10:00-11:00', [alone('Фокус 09:00-14:00'), open('Планёрка 10:00-11:00')], 'Планёрка'],
  ['14:59-15:31', [yes('Офсайт 09:00-18:00'), yes('Разговор 15:00-15:30')], 'Разговор'],
  ['15:01-15:35', [alone('Приём 13:00-17:00'), open('Вопрос 15:00-15:30')], 'Вопрос'],
  ['10:58-12:05', [yes('Ретро 10:00-11:00'), open('Демо 11:00-12:00')], 'Демо'],
  ['10:00-10:50', [open('Ретро 10:00-10:30'), yes('Демо 10:30-11:30')], 'Ретро'],
  ['10:20-10:25', [open('Ретро 10:00-11:00')], 'Ретро'],
  ['10:00-11:00', [open('Поздно 10:31-12:01'), open('Рано 08:59-10:29')], undefined],
  ['10:00-11:00', [open('Ретро 09:00-10:30'), open('Демо 10:30-12:00')], 'Демо'],
  // At the press of Record, by the next ten minutes.
  ['13:55', [open('Демо 14:00-14:30')], 'Демо'],
  ['13:54:59', [open('Демо 14:00-14:30')], undefined],
  ['14:29', [open('Демо 14:00-14:30')], 'Демо'],
  ['14:30', [open('Демо 14:00-14:30')], undefined],
  ['14:28', [yes('Ретро 14:00-14:30'), open('Демо 14:30-15:00')], 'Демо'],
  ['14:10', [open('Ретро 13:00-14:30'), open('Демо 14:12-15:00')], 'Ретро'],
  ['14:10', [open('Офсайт 09:00-18:00'), open('Демо 14:00-14:30')], 'Демо'],
  ['09:57', [alone('Фокус 09:00-11:00'), open('Планёрка 10:00-11:00')], 'Планёрка'],
  ['14:56', [yes('Офсайт 09:00-18:00'), open('Разговор 15:00-15:30')], 'Разговор'],
  ['10:01', [open('Планёрка 10:00-11:00'), alone('Вопрос 10:05-10:15')], 'Планёрка'],
])('%s belongs to the best fit, whoever the user is: %#', (recorded, among, title) => {
  // Neither the order of the list nor knowing the user may change the answer, so ties have to be
  // settled by the events themselves.
  for (const events of [among, among.toReversed()]) {
    for (const ownIn of [KNOWN, UNKNOWN]) {
      expect(findOverlap(spanOf(recorded.split('-')), events, ownIn)?.title).toBe(title)
    }
  }
})

// Agreement outweighs a better fit only while the agreed event still fits well enough. At
// 10:00-10:40 Моя shares 40 of its 60 minutes and beats an exact match, but at 10:00-10:29 it
// shares 29 and loses. Between two agreed events the closer fit wins, and a refused one is not
// taken even when it stands alone.
test.each<[recorded: string, among: CalendarOccurrence[], title: string | undefined]>([
  ['10:00-11:00', [open('Чужая 10:00-11:00'), yes('Моя 10:00-11:00')], 'Моя'],
  ['10:00-10:40', [open('Чужая 10:00-10:40'), yes('Моя 10:00-11:00')], 'Моя'],
  ['10:00-10:29', [open('Чужая 10:00-10:29'), yes('Моя 10:00-11:00')], 'Чужая'],
  ['10:00-10:40', [yes('Краткая 10:00-10:40'), yes('Моя 10:00-11:00')], 'Краткая'],
  ['10:00-11:00', [alone('Фокус 10:00-11:00'), open('Планёрка 10:00-11:00')], 'Планёрка'],
  ['10:00-11:00', [no('Отказ 10:00-11:00'), open('Звонок 10:00-10:30')], 'Звонок'],
  ['10:00-11:00', [no('Отказ 10:00-11:00')], undefined],
  ['10:00', [open('Чужая 10:00-10:20'), yes('Моя 10:00-11:00')], 'Моя'],
])('%s belongs to what a known user has agreed to: %#', (recorded, among, title) => {
  for (const events of [among, among.toReversed()]) {
    expect(findOverlap(spanOf(recorded.split('-')), events, KNOWN)?.title).toBe(title)
  }
})

const ANNA = 'anna@example.com'
const WORK = 'me@example.org'
const TEAM = 'team@group.calendar.example.com'

const accepted = (text: string, ...emails: string[]) =>
  event(text, { attendees: emails.map((email) => ({ email, responseStatus: 'accepted' })) })
const errand = alone('Посылка 10:00-10:30')
/**
 * Names Anna and the user together, which marks her as somebody else. Her address is in capitals
 * and has a +all tag, and must still be recognised as hers.
 */
const met = accepted('Знакомство 08:00-09:00', 'ANNA+all@example.com', ME)
const flight = accepted('Рейс 06:00-08:00', WORK, ME)
const hers = accepted('Её 10:00-11:00', ANNA, 'vera@example.com')

test("a recording belongs to the user's own copy of a meeting, or to one that names them", () => {
  // The owner depends on the calendar that is asked about, while the user's sure address is the
  // same for each.
  const ownIn = (id?: string) => ({ ...KNOWN(), owner: id === 'hers' ? ANNA : ME })
  const other = { ...hers, connectionId: 'hers' }
  const ours = 'Наша 10:00-11:00'
  for (const events of [
    [other, open(ours)],
    [invitation(ours, 'accepted', 'hers'), yes(ours)],
    [other, invitation(ours, 'needsAction', 'hers')],
  ]) {
    for (const listed of [events, events.toReversed()]) {
      // The second event of each case is the expected one. It is compared by identity, since in
      // the second case both copies have the same title.
      expect(findOverlap(spanOf(['10:00', '11:00']), listed, ownIn)).toBe(events[1])
    }
  }
})

test('an errand takes no meeting of another calendar that ended early or was joined late', () => {
  const budget = { ...accepted('Бюджет 10:00-11:00', WORK, ANNA), connectionId: WORK }
  for (const account of [ME, WORK]) {
    for (const workOwner of [WORK, undefined]) {
      // The meeting has to win whichever of the two addresses is known to be the user's, and also
      // when the owner of its calendar is unknown.
      const ownIn = (id?: string) => ({
        sure: new Set([account]),
        owner: id === WORK ? workOwner : ME,
      })
      // At 10:00-10:42 the errand is slightly the closer fit: it shares 30 of 42 minutes, about 71
      // percent, and the meeting 42 of 60, or 70.
      for (const recorded of ['10:00-10:05', '10:00-10:42', '10:10-11:00', '10:00']) {
        const found = findOverlap(spanOf(recorded.split('-')), [errand, budget], ownIn)
        expect(found?.title).toBe('Бюджет')
      }
    }
  }
})

test.each<[title: string | undefined, byOwner: Record<string, CalendarOccurrence[]>]>([
  ['Бюджет', { [ME]: [errand], [WORK]: [accepted('Бюджет 10:00-11:00', WORK)] }],
  [
    'Общая',
    { [ME]: [], [TEAM]: [accepted('Ретро 08:00-09:00', TEAM, ME), alone('Общая 10:00-11:00')] },
  ],
  // The user's second address, and an only calendar.
  ['Бюджет', { [ME]: [], [WORK]: [flight, accepted('Бюджет 10:00-11:00', WORK)] }],
  ['Её', { [ANNA]: [met, hers] }],
  [undefined, { [ME]: [met], [ANNA]: [hers] }],
  ['Посылка', { [ME]: [errand], [ANNA]: [met, hers] }],
  ['Наша', { [ME]: [], [ANNA]: [met, hers, accepted('Наша 10:00-10:40', ANNA, ME)] }],
  // Owners with an address that is only like hers.
  ['Её', { [ME]: [met], 'a_na@example.com': [hers] }],
  ['Её', { [ME]: [met], 'nna@example.com': [hers] }],
])(
  'a recording belongs to %s, since only people invited with the user are somebody else: %#',
  (title, byOwner) => {
    const db = openTestStore().rawDb()
    const calendars = Object.keys(byOwner).map((connectionId) => {
      // The owner's address is also part of the path, with its @ encoded as %40.
      const url = `https://example.com/${encodeURIComponent(connectionId)}/secret.ics`
      return { transport: 'ics' as const, connectionId, url }
    })
    const ownIn = createOwnAddresses({ list: () => calendars }, () => ME)
    const cache = createEventCache(db, ownIn)
    for (const [owner, events] of Object.entries(byOwner)) {
      addConnection(db, owner)
      cache.replaceWindow(owner, toWindow({ start: 0, end: 0 }), events)
    }
    expect(cache.findOverlapAtInstant(at('10:00'))?.title).toBe(title)
    expect(cache.findOverlapInInterval(spanOf(['10:00', '11:00']))?.title).toBe(title)
  },
)

test('a guest without an address is not the user', () => {
  const url = 'https://example.com/secret.ics'
  const feed = { transport: 'ics', connectionId: 'c', url } as const
  const ownIn = createOwnAddresses({ list: () => [feed] }, () => null)
  // This guest has declined. If a missing address passed for the user's, who is unknown here,
  // Ретро would count as refused and nothing would be found.
  const attendees = [{ email: '', responseStatus: 'declined' as const }]
  const events = [event('Ретро 10:00-11:00', { attendees })]
  expect(findOverlap(spanOf(['10:00', '11:00']), events, ownIn)?.title).toBe('Ретро')
})

test("passes over events that do not take the user's time", () => {
  // Может shares only half of the hour and is tentative, so it can win only if the three events
  // that fill the whole hour are left out.
  const events = [
    event('День 10:00-11:00', { isAllDay: true }),
    event('Праздник 10:00-11:00', { showAs: 'free' }),
    event('Отказ 10:00-11:00', { status: 'declined' }),
    event('Миг 10:30-10:30'),
    event('Может 10:00-10:30', { status: 'tentative' }),
  ]
  expect(findOverlap(spanOf(['10:00', '11:00']), events, KNOWN)?.title).toBe('Может')
})
