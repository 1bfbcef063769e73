/*
 * Fills a work and a personal calendar around the showcase meetings, in the same past week. The
 * meetings become events with their own times, and the others are placed in the gaps: on Monday
 * the stand-up ends at 09:45, before the planning at 10:00. A meeting that moves may need its
 * neighbours moved too.
 */
import { formatDate } from '../../../src/shared/meetings/meetingDate.ts'
import { anEvent } from '../calendar/events.ts'
import { SHOWCASE_MEETINGS, showcaseTime } from './meetings.ts'

const TEAM = ['Maya Lind', 'Daniel Okafor', 'Priya Nair'].map((name) => ({
  name,
  email: `${name.toLowerCase().replace(' ', '.')}@example.org`,
}))

const event = (title: string, day: number, clock: string, minutes = 60) =>
  anEvent({ title, start: showcaseTime(day, clock), minutes })

/** Each of the showcase meetings has an event here, under its own id. */
export const WORK_EVENTS = [
  ...SHOWCASE_MEETINGS.map(({ id, title, startedAtUtc = '', durationMin: minutes }) =>
    anEvent({ uid: id, title, start: startedAtUtc, minutes, attendees: TEAM }),
  ),
  ...[0, 1, 2, 3, 4].map((day) => event('Stand-up', day, '09:00', 45)),
  event('Design critique', 0, '14:00', 90),
  event('Help pages', 1, '10:30', 90),
  event('Budget', 2, '15:00'),
  event('Beta triage', 3, '11:00'),
  event('Retro', 4, '15:00'),
  anEvent({ title: 'Beta ships', start: formatDate(showcaseTime(1, '12:00')) }),
]

export const PERSONAL_EVENTS = [
  event('Lunch with Sam', 2, '12:30'),
  event('Swimming', 4, '13:00'),
  event('Market', 5, '10:00', 120),
]
