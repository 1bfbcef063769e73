// A small product team's week, written out, for pictures of Kelo and for the tour of its screens.

import type { Meeting } from '@kelo/shared-types'
import { addDays, startOfWeekMonday } from '../../../src/shared/localDays.ts'
import {
  dateGroup,
  formatDate,
  formatDateLabel,
  formatTime,
} from '../../../src/shared/meetings/meetingDate.ts'
import { paletteColor } from '../../../src/shared/meetings/palette.ts'
import { aMeeting } from '../builders.ts'

/** A time of last week, all of which is past and within a calendar's reach. Monday is day 0. */
export function showcaseTime(day: number, clock: string): Date {
  // Counts from this week's Monday: day 0 is 7 days before it, and day 4 is 3 days before it, last
  // Friday. A day above 6 would fall into the current week.
  const date = addDays(startOfWeekMonday(new Date()), day - 7)
  // A date and time without an offset is read as local time, so "10:00" is ten o'clock in whatever
  // zone the process runs. The clock needs two digits for the hour.
  return new Date(`${formatDate(date)}T${clock}`)
}

/**
 * What a meeting needs to be told. The speakers, the ids and all forms of the date are worked out
 * from it in `told`, so they cannot contradict each other.
 */
interface Story extends Pick<Meeting, 'title' | 'project' | 'tags' | 'summaryMd'> {
  start: Date
  minutes: number
  /**
   * The speaker is known by name alone, so a second spelling of a name would add a second speaker.
   */
  turns: [tc: string, speaker: string, text: string][]
}

/**
 * The dates shown come from the local day, while `startedAtUtc` is the same moment in UTC, which
 * may fall on another date. A story without `summaryMd`, such as the interview, counts as having
 * no generated summary.
 */
function told(id: string, { start, minutes, turns, ...story }: Story): Meeting {
  // A set keeps the order of first appearance. In the launch review Maya, Daniel and Priya become
  // `s1`, `s2` and `s3`, and Maya's second turn points to `s1` again. Each turn's name is in this
  // list, so the lookup for a segment always finds it.
  const names = [...new Set(turns.map(([, name]) => name))]
  return aMeeting({
    ...story,
    id,
    date: formatDate(start),
    dateLabel: formatDateLabel(start),
    group: dateGroup(start),
    time: formatTime(start, minutes),
    startedAtUtc: start.toISOString(),
    durationMin: minutes,
    summaryGenerated: story.summaryMd !== undefined,
    speakers: names.map((name, at) => ({ id: `s${at + 1}`, name, color: paletteColor(at) })),
    segments: turns.map(([tc, name, text], at) => ({
      id: `g${at + 1}`,
      speakerId: `s${names.indexOf(name) + 1}`,
      tc,
      text,
    })),
  })
}

/**
 * Exported by itself as well as being the last of the showcase meetings; both are the same object,
 * so a change to one shows in the other.
 */
export const LAUNCH_REVIEW = told('launch-review', {
  title: 'Launch review',
  project: 'Mobile app',
  tags: ['launch', 'decisions'],
  start: showcaseTime(4, '11:00'),
  minutes: 45,
  turns: [
    [
      '00:12',
      'Maya',
      'We have one question today: do we launch on the twelfth, or give it another week?',
    ],
    [
      '00:41',
      'Daniel',
      'The build is steady. What worries me is offline sync: two of our forty testers lost a draft on the train.',
    ],
    [
      '02:05',
      'Priya',
      'Support would rather explain a late launch than a lost draft. A week also lets us finish the help pages.',
    ],
    [
      '03:30',
      'Maya',
      'Then we move the launch to the nineteenth. Daniel, how long do you need for the fix?',
    ],
    [
      '03:52',
      'Daniel',
      'I can have it with the testers by Wednesday, which leaves them five days to break it.',
    ],
    [
      '05:18',
      'Priya',
      'Good. I will tell the pilot customers today, before they read it anywhere else.',
    ],
  ],
  summaryMd: [
    '## Decided',
    'The launch moves to the **nineteenth**, so that offline sync can be fixed and tested.',
    '## Next steps',
    '- Daniel gives the fix to the testers by Wednesday\n- Priya tells the pilot customers today',
  ].join('\n\n'),
})

/**
 * In the order of the week, Monday to Friday, one meeting a day. The calendar takes each id as the
 * `uid` of an event, so ids must stay unique. The times are worked out once, when the module
 * loads, and a process that runs past Sunday night keeps the week it began with.
 */
export const SHOWCASE_MEETINGS: readonly Meeting[] = [
  told('weekly-planning', {
    title: 'Weekly planning',
    project: 'Mobile app',
    tags: ['weekly'],
    start: showcaseTime(0, '10:00'),
    minutes: 60,
    turns: [
      [
        '00:08',
        'Maya',
        'Three things stand between us and the launch: sync, the help pages and the price.',
      ],
      ['01:15', 'Daniel', 'I will take sync. The beta goes out tonight.'],
      ['02:40', 'Priya', 'The help pages are half written.'],
      ['04:02', 'Tom', 'I will bring two prices on Wednesday.'],
    ],
    summaryMd: '## This week\n\n- Sync\n- Help pages\n- The price',
  }),
  told('engineer-interview', {
    title: 'Interview: senior engineer',
    project: 'Hiring',
    tags: ['second round'],
    start: showcaseTime(1, '13:00'),
    minutes: 60,
    turns: [
      ['00:20', 'Daniel', 'Tell me about a bug that changed the way you work.'],
      ['00:34', 'Ines', 'A migration that ran twice. Since then I write the second run first.'],
    ],
  }),
  told('pricing-workshop', {
    title: 'Pricing workshop',
    project: 'Mobile app',
    tags: ['pricing', 'decisions'],
    start: showcaseTime(2, '10:30'),
    minutes: 90,
    turns: [
      ['00:45', 'Tom', 'One plan for each team is easier to explain than a price for each seat.'],
      ['03:10', 'Maya', 'Then we launch with one plan, and look again in the spring.'],
      ['04:26', 'Priya', 'The pilot customers keep their price for a year.'],
    ],
    summaryMd: '## Decided\n\nOne plan for each team.',
  }),
  told('customer-call', {
    title: 'Customer call: Harbour Books',
    project: 'Research',
    tags: ['pilot', 'offline'],
    start: showcaseTime(3, '14:00'),
    minutes: 60,
    turns: [
      ['01:02', 'Priya', 'Where do you use the app most?'],
      [
        '01:09',
        'Owen',
        'In the stockroom, where there is no signal at all. It has to work offline.',
      ],
    ],
    summaryMd: '## What we heard\n\nThe app has to work without a signal.',
  }),
  LAUNCH_REVIEW,
]
