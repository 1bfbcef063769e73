/*
 * Expands a compact table of samples into full meetings. `toMeeting` numbers the meetings,
 * speakers, segments and decisions by their place in the lists, so the rows refer to each other by
 * number instead of by id. Each call of `seedMeetings` builds new objects, so a store may change
 * its meetings without affecting the table.
 */
import type { Meeting } from '@kelo/shared-types'
import { PALETTE } from '../../../shared/meetings/palette.ts'
import { twoDigits } from '../../../shared/time.ts'
import { BUDGET_SUMMARY, DESIGN_REVIEW_SUMMARY, PRODUCT_SYNC_SUMMARY } from './summaries.ts'

/** A meeting without the ids, which follow from the order of its lists. */
interface Sample extends Pick<Meeting, 'title' | 'time' | 'durationMin' | 'project' | 'tags'> {
  /**
   * Day of the month, which yields both the date and its label: 9 becomes `2026-06-09` and "9
   * июня".
   */
  dayOfJune: number
  /**
   * Copied as it stands and not worked out from the date, so the two must be kept in step by hand.
   */
  group: string
  /**
   * Numbers of the participants: 3 becomes the id `p3`. They are independent of the speakers,
   * which have their own numbering.
   */
  people: number[]
  /** A name, and a place in the palette. */
  speakers: [name: string, color: 0 | 1 | 2 | 3 | 4][]
  /**
   * The speaker is a place in `speakers` counted from 1, unlike the palette index, which counts
   * from 0. It must not exceed the length of that list, or the segment would point to a speaker
   * who doesn't exist.
   */
  turns: [tc: string, speaker: number, text: string, ai?: true][]
  decisions?: [text: string, ai?: true][]
  /**
   * Its presence alone marks the meeting as having a generated summary.
   */
  summaryMd?: string
}

/**
 * The order sets the ids, from `m1` for the first row to `m6` for the last. The seeded tasks refer
 * to `m1` and `m3`, so a row inserted before those would attach the tasks to other meetings; a new
 * one belongs at the end.
 */
const SAMPLES: Sample[] = [
  {
    title: 'Синк по продукту',
    dayOfJune: 10,
    group: 'Сегодня',
    time: '10:00–10:32',
    durationMin: 32,
    project: 'Продукт',
    tags: ['планирование', 'бюджет'],
    people: [1, 2, 3, 4, 5],
    speakers: [
      ['Вера', 0],
      ['Игорь', 1],
      ['Спикер 3', 3],
    ],
    turns: [
      ['00:42', 1, 'Начнём с бюджета. Нам хватает на двух инженеров в этом квартале?'],
      ['00:51', 2, 'Хватает, если перенести конференции на осень. Бюджет при этом не растёт.'],
      ['01:07', 1, 'Тогда открываем обе вакансии. Релиз оставляем на 24 июня?'],
      ['01:19', 2, 'Да. Основная работа закончена, две недели уйдут на проверку.'],
      ['01:38', 3, 'Клиенты спрашивают о приватности. Скажем сразу: аудио остаётся у них.', true],
      ['01:52', 1, 'Согласна. Я пришлю расчёт до пятницы, а Игорь соберёт план релиза.'],
    ],
    decisions: [
      ['Релиз выходит 24 июня.', true],
      ['Открываем две вакансии в рамках текущего бюджета.'],
      ['Аудио встреч хранится только на устройстве.', true],
    ],
    summaryMd: PRODUCT_SYNC_SUMMARY,
  },
  {
    title: '1:1 с Игорем',
    dayOfJune: 10,
    group: 'Сегодня',
    time: '12:30–12:54',
    durationMin: 24,
    project: 'Команда',
    tags: ['1:1', 'развитие'],
    people: [1, 2],
    speakers: [
      ['Вера', 0],
      ['Игорь', 1],
    ],
    turns: [
      ['00:15', 1, 'Как прошёл месяц? Что получилось лучше всего?'],
      ['00:29', 2, 'Поиск стал вдвое быстрее. Теперь хочу попробовать вести релиз целиком.'],
      ['00:48', 1, 'Давай начнём с июньского. Какая помощь нужна?'],
      ['01:03', 2, 'Полчаса в неделю, чтобы вместе смотреть на план.'],
    ],
  },
  {
    title: 'Дизайн-ревью спринта',
    dayOfJune: 9,
    group: 'Вчера',
    time: '15:00–15:48',
    durationMin: 48,
    project: 'Дизайн',
    tags: ['дизайн', 'ревью'],
    people: [1, 3, 4, 5],
    speakers: [
      ['Лена', 2],
      ['Тимур', 3],
    ],
    turns: [
      ['02:10', 1, 'Я убрала лишние рамки с карточек. Список стал заметно легче.'],
      ['02:31', 2, 'Мне нравится. Только кнопкам в тёмной теме нужен цвет из дизайн-системы.'],
    ],
    decisions: [
      ['Оставляем облегчённые карточки.', true],
      ['Цвета берём только из дизайн-системы.'],
    ],
    summaryMd: DESIGN_REVIEW_SUMMARY,
  },
  {
    title: 'Стендап команды',
    dayOfJune: 9,
    group: 'Вчера',
    time: '10:15–10:29',
    durationMin: 14,
    project: 'Команда',
    tags: ['стендап'],
    people: [1, 2, 3, 4, 5],
    speakers: [['Спикер 1', 0]],
    turns: [['00:20', 1, 'Вчера закончили импорт файлов. Сегодня проверяем длинные записи.']],
  },
  {
    title: 'Бюджет на Q3',
    dayOfJune: 9,
    group: 'Ранее',
    time: '11:00–11:41',
    durationMin: 41,
    project: 'Финансы',
    tags: ['бюджет', 'найм'],
    people: [1, 2, 3, 5],
    speakers: [
      ['Вера', 0],
      ['Марина', 4],
    ],
    turns: [['03:12', 1, 'Бюджет оставляем прежним. На найм берём то, что сберегли на поездках.']],
    decisions: [['Бюджет на третий квартал остаётся прежним.']],
    summaryMd: BUDGET_SUMMARY,
  },
  {
    title: 'Интервью кандидата',
    dayOfJune: 8,
    group: 'Ранее',
    time: '16:30–17:22',
    durationMin: 52,
    project: 'Найм',
    tags: ['найм', 'интервью'],
    people: [1, 4],
    speakers: [['Спикер 1', 0]],
    turns: [['01:05', 1, 'Расскажите о самой трудной ошибке, которую вам доводилось искать.']],
  },
]

/**
 * Ids of speakers, segments and decisions start again at 1 in each meeting, so they are unique
 * only within it. In the first sample the turn at 01:38 has speaker 3 and becomes segment `g5` of
 * `s3`, the third entry of the list, whose color is `PALETTE[3]`.
 */
function toMeeting(sample: Sample, index: number): Meeting {
  // The clone keeps lists such as `tags`, which pass through unchanged, from being shared with
  // `SAMPLES`. Naming the compact fields here takes them out of `plain`, so that the spread below
  // copies only what a meeting holds in the same form.
  const { dayOfJune, people, speakers, turns, decisions = [], ...plain } = structuredClone(sample)
  return {
    ...plain,
    id: `m${index + 1}`,
    date: `2026-06-${twoDigits(dayOfJune)}`,
    dateLabel: `${dayOfJune} июня`,
    source: 'Видеозвонок',
    participantIds: people.map((person) => `p${person}`),
    speakers: speakers.map(([name, color], at) => ({
      id: `s${at + 1}`,
      name,
      color: PALETTE[color],
    })),
    segments: turns.map(([tc, speaker, text, ai], at) => ({
      id: `g${at + 1}`,
      speakerId: `s${speaker}`,
      tc,
      text,
      ...(ai && { ai }),
    })),
    decisions: decisions.map(([text, ai], at) => ({ id: `d${at + 1}`, text, ...(ai && { ai }) })),
    notes: [],
    summaryGenerated: plain.summaryMd !== undefined,
    diarizationStatus: 'done',
  }
}

export function seedMeetings(): Meeting[] {
  // `map` passes the index as the second argument, and the meeting ids are built from it.
  return SAMPLES.map(toMeeting)
}
