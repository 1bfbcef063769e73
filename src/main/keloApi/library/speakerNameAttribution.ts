// Who is who is decided here, on the device, from two kinds of evidence in the transcript: a
// speaker answers right after a name was called out, or introduces themself.

import type { Segment } from '@kelo/shared-types'
import { foldLetters } from '../../../shared/foldLetters.ts'

const ANSWER_LOOKAHEAD = 2
const ADDRESS_VOTE = 1
const SELF_INTRO_VOTE = 2
const MIN_VOTES = 2
/** More than half, so that a name has at most one candidate. */
const MIN_SHARE = 0.6
const MIN_STEM = 3
const MAX_SUFFIX = 3

const LETTERS = /\p{L}+/gu
const SENTENCE_END = /[.!?…]$/
const ADDRESS_PUNCT_AFTER = /^\s*[,?!]/
/** «Это Пётр, добрый день» tells who speaks, and calls nobody. */
const THIS_IS = /(?<!\p{L})это$/iu

const LATIN = /^[a-z]/
const ENGLISH_INTRODUCTION = /(?<!\p{L})(?:i['’]?m|i am|my name(?: is|['’]s))\s+$/iu
const ENGLISH_POSSESSIVE = /^['’]s(?!\p{L})/iu
/** What stands before a name that is called out, and not before one that is only mentioned. */
const ENGLISH_CALL =
  /(?:^|[^\p{L}\s'’]|(?<!\p{L})(?:hi|hey|hello|thanks|thank you|ok|okay|so|well|sorry|please))\s*$/iu

type Turn = Pick<Segment, 'speakerId' | 'text'>

export interface Attribution {
  /** From a speaker's id to their name. */
  assigned: Map<string, string>
  /** From a name to the votes that each speaker got for it. */
  votes: Map<string, Map<string, number>>
  stats: { addresses: number; answered: number; selfIntros: number }
}

interface NameForm {
  display: string
  whole: string
  /** The first word, which a self-introduction must say in full. */
  word: string
  stem: string
}

interface Mention {
  name: string
  kind: 'selfIntro' | 'address'
}

export function normalizeSpeakerName(name: string): string {
  return foldLetters(name.trim())
}

/** Trimmed and without blanks. Of the spellings of one name, the first stays. */
export function distinctNames(names: readonly string[]): string[] {
  const byKey = Map.groupBy(names, normalizeSpeakerName)
  return [...byKey].flatMap(([key, [first]]) => (key && first ? [first.trim()] : []))
}

/** Drops the ending, so that a name's cases and its short vocative ("Саш", "Оль") match too. */
function stemOf(word: string): string {
  if (word.length < MIN_STEM) return word
  return word.slice(0, word.length === MIN_STEM ? -1 : Math.max(MIN_STEM, word.length - 2))
}

function nameForm(display: string): NameForm {
  const whole = normalizeSpeakerName(display)
  const [word = ''] = whole.split(/\s+/)
  return { display, whole, word, stem: stemOf(word) }
}

/** An English name has no endings, and "Mary" is no form of "Mark". */
function matches(word: string, { word: name, stem }: NameForm): boolean {
  if (LATIN.test(name)) return word === name
  return word.startsWith(stem) && word.length <= stem.length + MAX_SUFFIX
}

function sharedStart(a: string, b: string): number {
  const difference = [...a].findIndex((letter, index) => letter !== b[index])
  return difference < 0 ? a.length : difference
}

/**
 * The name that a word, with which `rest` begins, is a form of. «Марина» is none of «Мария» where both
 * are known, and «Анна» alone is neither of two.
 */
function nameMeant(word: string, rest: string, forms: NameForm[]): NameForm | undefined {
  function likeness({ whole, word: name }: NameForm): number {
    const isWhole = normalizeSpeakerName(rest.slice(0, whole.length)) === whole
    // «Саш» is «Саша» rather than «Саша Ким», who may be the same person.
    return (isWhole ? whole.length : sharedStart(word, name)) + (whole === name ? 0.5 : 0)
  }
  const [best, second] = forms
    .filter((form) => matches(word, form))
    .map((form) => ({ form, likeness: likeness(form) }))
    .sort((a, b) => b.likeness - a.likeness)
  return best?.likeness === second?.likeness ? undefined : best?.form
}

function isCalledOut(text: string, start: number, end: number): boolean {
  const before = text.slice(0, start).trimEnd()
  if (THIS_IS.test(before)) return false
  return before === '' || SENTENCE_END.test(before) || ADDRESS_PUNCT_AFTER.test(text.slice(end))
}

function introducesInEnglish(text: string, start: number, end: number): boolean {
  return (
    ENGLISH_INTRODUCTION.test(text.slice(0, start)) && !ENGLISH_POSSESSIVE.test(text.slice(end))
  )
}

/** English speaks of people in the same form in which it calls them, so only a clear call counts. */
function isCalledOutInEnglish(text: string, start: number, end: number): boolean {
  const [before, after] = [text.slice(0, start), text.slice(end)]
  const mayBeListed = /,\s*$/.test(before) && /^\s*,/.test(after)
  return ENGLISH_CALL.test(before) && ADDRESS_PUNCT_AFTER.test(after) && !mayBeListed
}

function* mentionsIn(text: string, forms: NameForm[]): Generator<Mention> {
  let previous = ''
  let beforePrevious = ''
  for (const { 0: raw, index } of text.matchAll(LETTERS)) {
    const word = normalizeSpeakerName(raw)
    const end = index + raw.length
    const afterRussian = previous === 'я' || (beforePrevious === 'меня' && previous === 'зовут')

    const form = nameMeant(word, text.slice(index), forms)
    if (form) {
      const introduces = afterRussian || introducesInEnglish(text, index, end)
      const isCall = LATIN.test(word) ? isCalledOutInEnglish : isCalledOut
      const name = form.display
      if (introduces && word === form.word) yield { name, kind: 'selfIntro' }
      else if (isCall(text, index, end)) yield { name, kind: 'address' }
    }
    beforePrevious = previous
    previous = word
  }
}

function countVotes(turns: readonly Turn[], forms: NameForm[]): Omit<Attribution, 'assigned'> {
  const votes: Attribution['votes'] = new Map()
  const stats = { addresses: 0, answered: 0, selfIntros: 0 }

  function vote(name: string, speakerId: string, weight: number): void {
    const tally = votes.get(name) ?? new Map<string, number>()
    votes.set(name, tally.set(speakerId, (tally.get(speakerId) ?? 0) + weight))
  }

  turns.forEach(({ speakerId, text }, position) => {
    const following = turns.slice(position + 1, position + 1 + ANSWER_LOOKAHEAD)
    const answer = following.find((turn) => turn.speakerId !== speakerId)

    for (const { name, kind } of mentionsIn(text, forms)) {
      if (kind === 'selfIntro') {
        stats.selfIntros += 1
        vote(name, speakerId, SELF_INTRO_VOTE)
        continue
      }
      stats.addresses += 1
      if (!answer) continue
      stats.answered += 1
      vote(name, answer.speakerId, ADDRESS_VOTE)
    }
  })
  return { votes, stats }
}

/** Each name with the speaker who has the most votes for it, in the order of the first votes. */
function leaders(votes: Attribution['votes']) {
  return [...votes].map(([name, tally]) => {
    const [speakerId, top] = [...tally].reduce((best, next) => (next[1] > best[1] ? next : best))
    const total = [...tally.values()].reduce((sum, count) => sum + count)
    return { name, speakerId, top, total }
  })
}

/** Only strong evidence names a speaker; one vote, or votes that are split, name nobody. */
export function attributeSpeakerNames(
  turns: readonly Turn[],
  names: readonly string[],
): Attribution {
  const { votes, stats } = countVotes(turns, distinctNames(names).map(nameForm))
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
    .sort((a, b) => b.top - a.top || b.total - a.total)
    .map(({ top, total }) => `${top}/${total}`)
  return [
    `votes [${profile.join(' ') || '-'}] of ${nameCount} names`,
    `addresses ${stats.addresses} (answered ${stats.answered}), self-intros ${stats.selfIntros}`,
    `assigned ${assigned.size}`,
  ].join('; ')
}
