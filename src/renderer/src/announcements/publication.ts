import type { AnnouncementPublication } from '@kelo/validation'

/** A new revision of a campaign is another publication. */
export function publicationKey({ campaignId, publishedRevision }: AnnouncementPublication): string {
  return `${campaignId}:${publishedRevision}`
}

export function samePublication(a: AnnouncementPublication, b: AnnouncementPublication): boolean {
  return publicationKey(a) === publicationKey(b)
}

/** One language is taken whole, so an English card never borrows the Russian eyebrow. */
export function textsOf({ content: { locales } }: AnnouncementPublication, language: string) {
  return (language.startsWith('en') && locales.en) || locales.ru
}
