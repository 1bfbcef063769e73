// Makes up the meetings in which the answers are said, the same on every run.

import type { Meeting } from '@kelo/shared-types'
import { formatNoteTc } from '@kelo/validation'
import { addDays } from '../../src/shared/localDays.ts'
import { formatDate } from '../../src/shared/meetings/meetingDate.ts'
import { aMeeting, aSegment, aSpeaker } from '../../test/support/builders.ts'
import type { Answer } from './answers.ts'
import type { Project } from './projects.ts'
import { SMALL_TALK } from './smallTalk.ts'

/**
 * Without a zone the text is read as local time; at noon, a clock change of an hour can't push it
 * into another day.
 */
const FIRST_DAY = new Date('2026-08-31T12:00')
export const TODAY = new Date('2026-12-16T12:00')

export interface LibrarySize {
  seed: number
  projects: number
  meetingsPerWeek: number
  turns: number
  /** The share of sentences that touch what the answers are about. */
  onSubject: number
}

interface Turn {
  speaker: string
  text: string
}

type Random = () => number

/** The generator known as mulberry32, of numbers from 0 to 1. */
function seededRandom(seed: number): Random {
  let state = seed
  return () => {
    // `| 0` keeps the state within 32 bits, as `Math.imul` does for the products.
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // `>>> 0` makes the number unsigned, so the quotient stays below 1 and `pick` can't index past
    // its list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

const pick = (list: readonly string[], random: Random) =>
  list[Math.floor(random() * list.length)] ?? ''

/** From one sentence to a minute of them, and short more often than long. */
function talk({ language, remarks }: Project, onSubject: number, random: Random): string {
  const { phrases, deeds, things, circumstances, tell } = SMALL_TALK[language]
  function sentence(): string {
    // With `onSubject` at 0.1, about 15% of the sentences are phrases, 8.5% remarks (a tenth of
    // the remaining 85%) and 76.5% put together by `tell`.
    if (random() < 0.15) return pick(phrases, random)
    if (random() < onSubject) return pick(remarks, random)
    return tell(pick(deeds, random), pick(things, random), pick(circumstances, random))
  }
  // Squaring favours short turns: a draw of 0.5 asks for 262.5 characters, not 475. The last
  // sentence may run over.
  const length = 50 + random() ** 2 * 850
  let text = sentence()
  while (text.length < length) text += ` ${sentence()}`
  return text
}

/** The days of the weekly meetings, and those on which an answer is said. */
function datesOf({ weekday }: Project, perWeek: number, answers: Answer[]): string[] {
  // Steps of two days around a five-day week: weekday 4 with three meetings gives 4, 1 and 3.
  const weekdays = Array.from({ length: perWeek }, (_, n) => ((weekday - 1 + 2 * n) % 5) + 1)
  // A set, so an answer said on a regular day adds no second meeting.
  const dates = new Set(answers.map(({ from }) => from))
  for (let day = FIRST_DAY; day <= TODAY; day = addDays(day, 1)) {
    if (weekdays.includes(day.getDay())) dates.add(formatDate(day))
  }
  return [...dates].sort()
}

function monthBefore(date: string, language: string): string {
  const day = new Date(`${date}T12:00`)
  // Built on the first of the month, as a 31st might not exist in the month before. In January the
  // -1 rolls back to December.
  const before = new Date(day.getFullYear(), day.getMonth() - 1)
  return before.toLocaleDateString(language, { month: 'long' })
}

function meetingOf({ name, language }: Project, date: string, turns: Turn[]): Meeting {
  // The position in this list links speakers and segments: the name at 0 becomes `s1`, and
  // segments find the same id through `indexOf`.
  const names = [...new Set(turns.map(({ speaker }) => speaker))]
  return aMeeting({
    id: `${name} ${date}`,
    title: SMALL_TALK[language].title(name),
    project: name,
    date,
    speakers: names.map((speaker, at) => aSpeaker({ id: `s${at + 1}`, name: speaker })),
    segments: turns.map(({ speaker, text }, at) =>
      aSegment({
        id: `g${at + 1}`,
        speakerId: `s${names.indexOf(speaker) + 1}`,
        tc: formatNoteTc(at * 20),
        text,
      }),
    ),
  })
}

function projectMeetings(project: Project, answers: Answer[], size: LibrarySize, random: Random) {
  const { people, language } = project
  const speaker = () => pick(people, random)
  const text = () => talk(project, size.onSubject, random)
  const passages = answers.filter((answer) => answer.project === project.name && answer.text !== '')
  const dates = datesOf(project, size.meetingsPerWeek, passages)

  return dates.map((date, index) => {
    const turns: Turn[] = Array.from({ length: size.turns }, () => ({
      speaker: speaker(),
      text: text(),
    }))
    // Also true for the first meeting, which has no predecessor.
    if (dates[index - 1]?.slice(0, 7) !== date.slice(0, 7)) {
      const monthly = SMALL_TALK[language].monthly(monthBefore(date, language))
      turns.push({ speaker: speaker(), text: `${pick(monthly, random)} ${text()}` })
    }
    for (const passage of passages.filter(({ from }) => from === date)) {
      const said = random() < 0.5 ? passage.text : `${passage.text} ${text()}`
      // Stays below `turns.length`, so a passage goes in front of some turn and doesn't end the
      // meeting.
      const place = Math.floor(random() * turns.length)
      turns.splice(place, 0, { speaker: passage.speaker, text: said })
    }
    return meetingOf(project, date, turns)
  })
}

export function makeMeetings(projects: Project[], answers: Answer[], size: LibrarySize): Meeting[] {
  // One generator serves the projects in turn, so an added or dropped draw changes what is made
  // after it.
  const random = seededRandom(size.seed)
  return projects.flatMap((project) => projectMeetings(project, answers, size, random))
}
