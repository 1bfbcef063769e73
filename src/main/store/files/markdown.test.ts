/*
 * Compares rendered pages with their exact text, since blank lines and the order of sections are
 * part of the result. One full meeting serves most tests, which override just the fields they are
 * about.
 */
import { expect, test } from 'vitest'
import { aMeeting, aSegment, aSpeaker } from '../../../../test/support/builders.ts'
import { renderMeetingMd, renderRawTranscriptMd } from './markdown.ts'

/**
 * The second speaker says nothing and must not appear among the participants. The note without a
 * time comes first here, but is expected after the timed one.
 */
const meeting = aMeeting({
  title: 'Тестовая встреча',
  date: '2026-07-17',
  dateLabel: '17 июля',
  group: 'Сегодня',
  time: '10:00–10:32',
  durationMin: 32,
  project: 'Проект X',
  speakers: [aSpeaker(), aSpeaker({ id: 's2', name: 'Молчун' })],
  segments: [
    aSegment({ text: 'Привет всем' }),
    aSegment({ id: 'g2', tc: '00:05', text: 'Начинаем встречу' }),
  ],
  decisions: [{ id: 'd1', text: 'Решили' }],
  notes: [
    { id: 'n1', text: 'без времени', type: 'question' },
    { id: 'n2', text: 'сроки до пятницы', type: 'agreement', atSec: 5 },
  ],
  startedAtUtc: '2026-07-17T07:00:00.000Z',
  calendarEventId: 'e1',
  lastSharedCount: 2,
})

test('renders a meeting without its hidden speakers, calendar link and share mark', () => {
  expect(renderMeetingMd(meeting)).toBe(`---
id: m1
title: Тестовая встреча
date: 2026-07-17
dateLabel: 17 июля
group: Сегодня
time: 10:00–10:32
durationMin: 32
source: Локальная запись
project: Проект X
tags: []
participantIds:
  - s1
---

# Тестовая встреча

## Решения

- Решили

## Заметки

- [00:05] (договорённость) сроки до пятницы
- (вопрос) без времени

## Расшифровка

[00:00] Спикер 1: Привет всем
[00:05] Спикер 1: Начинаем встречу`)
})

test('puts the summary first and keeps the lines of a note inside its list item', () => {
  // The second line looks like a timed note of its own, so it has to come out indented. Second 0
  // is a real time and must still print as [00:00].
  const notes = [{ id: 'n1', text: 'раз\n- [00:00] два', atSec: 0 }]
  const text = renderMeetingMd(aMeeting({ summaryMd: 'Итог', notes, segments: [] }))
  expect(text.split('# Планёрка\n\n')[1]).toBe(
    '## Саммари\n\nИтог\n\n## Заметки\n\n- [00:00] раз\n  - [00:00] два',
  )
})

test('renders a document as plain text, without its scheduled length', () => {
  // The notes and the 32 minutes stay in the input, to show that a document drops them. Decisions
  // are emptied because a document would print them too.
  const text = renderMeetingMd({ ...meeting, kind: 'note', time: '', decisions: [] })
  expect(text).toContain('\ntime: \ndurationMin: 0\n')
  expect(text.split('# Тестовая встреча\n\n')[1]).toBe('Привет всем\n\nНачинаем встречу')
})

test('renders the raw transcript, with the id in place of an unknown speaker', () => {
  // No speaker has the id s9, so the id itself is printed.
  const segments = [aSegment({ text: 'Привет' }), aSegment({ speakerId: 's9', text: 'Пока' })]
  expect(renderRawTranscriptMd({ ...meeting, project: undefined, segments })).toBe(`---
id: m1
title: Тестовая встреча
date: 2026-07-17
project: Без проекта
source: Локальная запись
immutable: true
---

## Расшифровка

[00:00] Спикер 1: Привет
[00:00] s9: Пока`)
})
