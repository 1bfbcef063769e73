/*
 * Builds the sample tasks anew on each call, so a store may toggle `done` in place.
 */
import type { Task } from '@kelo/shared-types'

export function seedTasks(): Task[] {
  // Meeting ids follow the order of the seeded meetings: `m1` is the first sample and `m3` the
  // third.
  const rows: [meetingId: string, text: string, assigneeId: string, due: string, done?: true][] = [
    ['m1', 'Прислать расчёт бюджета', 'p1', '12 июня'],
    ['m1', 'Собрать план релиза', 'p2', '15 июня'],
    ['m1', 'Согласовать текст о приватности', 'p3', '10 июня', true],
    ['m3', 'Обновить состояния кнопок', 'p3', '16 июня'],
  ]
  return rows.map(([meetingId, text, assigneeId, due, done = false], index) => ({
    id: `t${index + 1}`,
    meetingId,
    text,
    assigneeId,
    due,
    done,
  }))
}
