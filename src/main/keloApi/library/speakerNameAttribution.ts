// Who is who is decided here, on the device, from the transcript alone: speakers introduce themselves,
// or are called by their names, which they themselves hardly ever say.

import type { Segment } from '@kelo/shared-types'
import { foldLetters } from '../../../shared/foldLetters.ts'
import { kindOfMention, type MentionKind } from './nameMentions.ts'

/** In so many turns before or after a call, the person who is called speaks. */
const NEARBY = 2
const SELF_INTRO_VOTE = 3
const MIN_VOTES = 2
/** More than half, so that a name has at most one candidate. */
const MIN_SHARE = 0.6

const CAPITALISED = /\p{Lu}\p{L}*/gu

type Turn = Pick<Segment, 'speakerId' | 'text'>

export interface Attribution {
  /** From a speaker's id to their name. */
  assigned: Map<string, string>
  /** From a name to the votes that each speaker got for it. */
  votes: Map<string, Map<string, number>>
  stats: { addresses: number; answered: number; selfIntros: number }
}

interface Person {
  name: string
  whole: string
  /** The first word of the name, by which one is called. */
  word: string
}

export function normalizeSpeakerName(name: string): string {
  return foldLetters(name.trim())
}

/** Trimmed and without blanks. Of the spellings of one name, the first stays. */
export function distinctNames(names: readonly string[]): string[] {
  const byKey = Map.groupBy(names, normalizeSpeakerName)
  return [...byKey].flatMap(([key, [first]]) => (key && first ? [first.trim()] : []))
}

/** «Анна» is «Анна Орлова», and is named so if the transcript does, unless there is another Анна. */
function peopleNamed(names: readonly string[], turns: readonly Turn[]): Person[] {
  const listed = distinctNames(names).map((name) => {
    const whole = normalizeSpeakerName(name)
    return { name, whole, word: whole.replace(/\s.*/su, '') }
  })
  const transcript = normalizeSpeakerName(turns.map(({ text }) => text).join('\n'))

  return [...Map.groupBy(listed, ({ word }) => word).values()].flatMap((namesakes) => {
    const full = namesakes.filter(({ whole, word }) => whole !== word)
    if (full.length > 1) return full
    const said = [...full, ...namesakes].find(({ whole }) => transcript.includes(whole))
    return said ?? namesakes.slice(0, 1)
  })
}

/** «Саш» for «Саша», and «Оль» for «Оля». */
function isShortCall(word: string, name: string): boolean {
  return /[ая]$/u.test(name) && [name.slice(0, -1), name.replace(/я$/u, 'ь')].includes(word)
}

/** Whom a word means, with which `rest` begins. A first name alone means neither of two who share it. */
function personMeant(word: string, rest: string, people: Person[]): Person | undefined {
  const exact = people.filter((person) => person.word === word)
  const meant = exact.length > 0 ? exact : people.filter((person) => isShortCall(word, person.word))
  const isWhole = ({ whole }: Person) => normalizeSpeakerName(rest.slice(0, whole.length)) === whole
  return meant.length > 1 ? meant.find(isWhole) : meant[0]
}

function* mentionsIn(text: string, people: Person[]): Generator<[string, MentionKind]> {
  for (const { 0: raw, index } of text.matchAll(CAPITALISED)) {
    const word = normalizeSpeakerName(raw)
    const person = personMeant(word, text.slice(index), people)
    if (!person) continue
    yield [person.name, kindOfMention(text, index, raw)]
  }
}

function countVotes(turns: readonly Turn[], people: Person[]): Omit<Attribution, 'assigned'> {
  const votes: Attribution['votes'] = new Map()
  const stats = { addresses: 0, answered: 0, selfIntros: 0 }

  function vote(name: string, speakerId: string, weight: number): void {
    const tally = votes.get(name) ?? new Map<string, number>()
    votes.set(name, tally.set(speakerId, (tally.get(speakerId) ?? 0) + weight))
  }

  turns.forEach(({ speakerId, text }, position) => {
    const isOther = (turn: Turn) => turn.speakerId !== speakerId
    const previous = turns.slice(Math.max(0, position - NEARBY), position).findLast(isOther)
    const next = turns.slice(position + 1, position + 1 + NEARBY).find(isOther)

    for (const [name, kind] of mentionsIn(text, people)) {
      if (kind === 'introduction') {
        stats.selfIntros += 1
        vote(name, speakerId, SELF_INTRO_VOTE)
        continue
      }
      // Nobody calls themself, or speaks of themself by name, but for «Том Бейкер, закупки» at first.
      const hasSpoken = turns.findIndex((turn) => turn.speakerId === speakerId) < position
      if (hasSpoken) vote(name, speakerId, -1)
      if (kind === 'remark') continue
      stats.addresses += 1
      const called = kind === 'reply' ? (previous ?? next) : (next ?? previous)
      if (!called) continue
      stats.answered += 1
      vote(name, called.speakerId, 1)
    }
  })
  return { votes, stats }
}

/** Each name with the speaker who has the most votes for it, in the order of the first votes. */
function leaders(votes: Attribution['votes']) {
  return [...votes].map(([name, tally]) => {
    const [speakerId, top] = [...tally].reduce((best, next) => (next[1] > best[1] ? next : best))
    const total = [...tally.values()].reduce((sum, count) => sum + Math.max(0, count), 0)
    return { name, speakerId, top, total }
  })
}

/** Only strong evidence names a speaker; one vote, or votes that are split, name nobody. */
export function attributeSpeakerNames(
  turns: readonly Turn[],
  names: readonly string[],
): Attribution {
  const { votes, stats } = countVotes(turns, peopleNamed(names, turns))
  const candidates = leaders(votes)
    .filter(({ top, total }) => top >= MIN_VOTES && top / total >= MIN_SHARE)
    .sort((a, b) => b.top - a.top)

  const assigned = new Map<string, string>()
  for (const { speakerId, name } of candidates) {
    if (!assigned.has(speakerId)) assigned.set(speakerId, name)
  }
  return { assigned, votes, stats }
}

/** For the log, so it holds counts and no names. */
export function describeAttribution({ assigned, votes, stats }: Attribution, nameCount: number) {
  const profile = leaders(votes)
    .filter(({ top }) => top > 0)
    .sort((a, b) => b.top - a.top || b.total - a.total)
    .map(({ top, total }) => `${top}/${total}`)
  return [
    `votes [${profile.join(' ') || '-'}] of ${nameCount} names`,
    `addresses ${stats.addresses} (answered ${stats.answered}), self-intros ${stats.selfIntros}`,
    `assigned ${assigned.size}`,
  ].join('; ')
}
