/*
 * Returns new template objects on each call, so changing one result does not affect the next. The
 * `structure` of each is an outline of Markdown headings separated by blank lines.
 */
import type { Template } from '@kelo/shared-types'

export function seedTemplates(): Template[] {
  return [
    {
      id: 'standard',
      name: 'Стандартное саммари',
      desc: 'Решения, задачи и темы встречи',
      structure: '## Решения\n\n## Задачи\n\n## Темы',
      builtin: true,
    },
    {
      id: 'one-to-one',
      name: 'Встреча 1:1',
      desc: 'Успехи, трудности и следующие шаги',
      structure: '## Что получилось\n\n## Что мешает\n\n## Следующие шаги',
      builtin: true,
    },
    {
      id: 'interview',
      name: 'Интервью',
      structure: '## Опыт кандидата\n\n## Сильные стороны\n\n## Открытые вопросы',
      builtin: false,
    },
  ]
}
