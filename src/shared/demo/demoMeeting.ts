import type { Meeting } from '@kelo/shared-types'
import { formatDate, formatDateLabel, formatTime } from '../meetings/meetingDate.ts'
import { DEMO_PARAGRAPHS } from './narration.ts'

/** Generated meeting ids hold no hyphen, so this one never collides with them. */
export const DEMO_MEETING_ID = 'kelo-demo-intro'
export const DEMO_TITLE = 'Как пользоваться Кело'

const SPEAKER_ID = 's1'
const DURATION_MIN = 2

const SUMMARY = `## О чём встреча

Короткое знакомство с Кело: транскрипт, саммари, агент и запись собственной встречи.

## Основное

- Каждая встреча превращается в текст, разделённый по участникам.
- Саммари собирается по шаблону, который вы выбираете.
- Агент отвечает на любые вопросы о встречах: что решили и кто за что отвечает.
- Чтобы записать встречу, нажмите «Начать запись», а после звонка нажмите «Остановить и расшифровать».

## Что ещё

- Для каждой встречи вы можете взять готовый шаблон саммари или создать свой.
- Проекты разделяют встречи, и агент отвечает только в пределах выбранного проекта.
- Подключите свои календари, и все встречи появятся в разделе «Календарь».
- Записи из других программ загружаются кнопкой «Импортировать файл»: подойдут аудио, видео и текстовые файлы.

## Если нужна помощь

- Напишите нам через пункт «Поддержка» в меню аккаунта.
`

/** The meeting that a new library starts with. It has no start instant, so no event links to it. */
export function buildDemoMeeting(now = new Date()): Meeting {
  return {
    id: DEMO_MEETING_ID,
    kind: 'meeting',
    title: DEMO_TITLE,
    date: formatDate(now),
    dateLabel: formatDateLabel(now),
    group: 'Сегодня',
    // A hyphen, where a recording has an en dash: the demo's copy uses no dashes.
    time: formatTime(now, DURATION_MIN).replace('–', '-'),
    durationMin: DURATION_MIN,
    source: 'Локальная запись',
    tags: ['онбординг'],
    participantIds: [SPEAKER_ID],
    notes: [],
    speakers: [{ id: SPEAKER_ID, name: 'Основатель Кело', color: '#C9A24B' }],
    segments: DEMO_PARAGRAPHS.map(({ tc, text }, index) => ({
      id: `g${index + 1}`,
      speakerId: SPEAKER_ID,
      tc,
      text,
    })),
    decisions: [],
    summaryGenerated: true,
    summaryMd: SUMMARY,
    diarizationStatus: 'done',
    participantCount: 1,
  }
}
