// A made-up library of any size, the same on every run.

import type { Meeting, Segment } from '@kelo/shared-types'
import { formatNoteTc } from '@kelo/validation'
import type { MeetingStoreDb } from '../src/main/store/meetingStoreDb.ts'
import { formatDate, formatDateLabel, formatTime } from '../src/shared/meetings/meetingDate.ts'
import { paletteColor } from '../src/shared/meetings/palette.ts'
import { aMeeting } from '../test/support/builders.ts'

/** Three meetings in four belong to the first project. */
export const MAIN_PROJECT = 'Продукт'
export const SIDE_PROJECT = 'Найм'
/** Stands in about one segment in ten. */
export const COMMON_WORD = 'бюджет'

const SEGMENTS_PER_MEETING = 300
const WORDS_PER_SEGMENT = 14
const TOPICS = 'релиз план клиент договор отчёт дизайн сервер команда квартал продажи'.split(' ')
const NAMES = 'Анна Борис Вера Глеб Дарья Егор Жанна Иван Кира Лев Мария'.split(' ')
const FILLERS = 'и в на что это мы по не'.split(' ')
const SYLLABLES = 'ка ро ми ту ле на со ви пра сте до гу за бе ло ри'.split(' ')
const ENDINGS = ['', 'а', 'ом', 'ами', 'ный', 'ать']

const pick = (list: readonly string[], n: number) => list[Math.floor(n) % list.length] ?? ''

/** A Lehmer generator of numbers from 0 to 1. */
function seededRandom(seed: number): () => number {
  let state = (seed + 1) * 7919
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

/** As in speech, a few words are very frequent and most are rare. */
function word(random: () => number): string {
  if (random() < 0.3) return pick(FILLERS, random() * FILLERS.length)
  const rank = (SYLLABLES.length ** 3) ** random()
  const syllables = [0, 1, 2].map((place) => pick(SYLLABLES, rank / SYLLABLES.length ** place))
  return `${syllables.join('')}т${pick(ENDINGS, random() * ENDINGS.length)}`
}

function segment(index: number, random: () => number): Segment {
  const words = Array.from({ length: WORDS_PER_SEGMENT }, () => word(random))
  if (random() < 0.1) words[index % WORDS_PER_SEGMENT] = COMMON_WORD
  return {
    id: `g${index + 1}`,
    speakerId: `s${(index % 4) + 1}`,
    tc: formatNoteTc(index * 12),
    text: `${words.join(' ')}.`,
    ai: true,
  }
}

/** The library's meeting number `index`. A higher number is newer; there are four a day. */
export function libraryMeeting(index: number, segmentCount = SEGMENTS_PER_MEETING): Meeting {
  const random = seededRandom(index)
  const start = new Date(2025, 0, 1 + Math.floor(index / 4), 10 + 2 * (index % 4))
  const segments = Array.from({ length: segmentCount }, (_, n) => segment(n, random))
  const summary = segments.slice(0, 8).map(({ text }) => `- ${text}`)
  return aMeeting({
    id: `m${index}`,
    title: `Встреча ${index}: ${pick(TOPICS, index)}`,
    project: index % 4 === 3 ? SIDE_PROJECT : MAIN_PROJECT,
    date: formatDate(start),
    dateLabel: formatDateLabel(start),
    time: formatTime(start, 60),
    durationMin: 60,
    tags: [pick(TOPICS, index + 3), pick(TOPICS, index + 7)],
    speakers: [0, 1, 2, 3].map((n) => ({
      id: `s${n + 1}`,
      name: pick(NAMES, index + n),
      color: paletteColor(n),
    })),
    segments,
    summaryGenerated: true,
    summaryMd: `## Итоги\n\n${summary.join('\n')}`,
  })
}

/** Fills the index alone; it writes no meeting files. */
export function fillLibrary(
  store: Pick<MeetingStoreDb, 'add' | 'transact'>,
  meetingCount: number,
  segmentCount = SEGMENTS_PER_MEETING,
): void {
  store.transact(() => {
    for (let index = 0; index < meetingCount; index += 1) {
      store.add(libraryMeeting(index, segmentCount))
    }
  })
}
