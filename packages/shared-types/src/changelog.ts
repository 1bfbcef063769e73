/** In display order. */
export const CHANGELOG_GROUPS = ['new', 'improved', 'fixed'] as const
export type ChangelogGroup = (typeof CHANGELOG_GROUPS)[number]

export interface ChangelogRelease
  extends Partial<Record<ChangelogGroup, { ru: string[]; en: string[] }>> {
  version: string
  /** A local calendar date, "YYYY-MM-DD". */
  date: string
}

/** Newest first. The first entry is always the version in package.json. */
export const CHANGELOG: readonly ChangelogRelease[] = [
  {
    version: '1.0.0',
    date: '2026-09-15',
    new: {
      ru: [
        'Запись встреч: микрофон и звук компьютера, с заметками по ходу разговора.',
        'Распознавание речи и разделение по спикерам прямо на вашем устройстве.',
        'Импорт аудио, видео и текстовых документов.',
        'Личный архив с проектами, тегами и поиском по всем встречам.',
        'Саммари по шаблонам и агент, который отвечает на вопросы со ссылками на встречи.',
        'Подключение календаря и отправка итогов участникам встречи.',
      ],
      en: [
        'Record meetings from the microphone and the computer’s sound, taking notes as you go.',
        'Speech is transcribed and speakers are told apart right on your device.',
        'Import audio, video and text documents.',
        'A private archive with projects, tags and search across all meetings.',
        'Summaries from templates, and an agent that answers questions and cites your meetings.',
        'Connect a calendar and send the outcome of a meeting to its attendees.',
      ],
    },
  },
]
