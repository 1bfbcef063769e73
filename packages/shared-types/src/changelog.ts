/** In display order. */
export const CHANGELOG_GROUPS = ['new', 'improved', 'fixed'] as const
export type ChangelogGroup = (typeof CHANGELOG_GROUPS)[number]

export interface ChangelogRelease
  extends Partial<Record<ChangelogGroup, { ru: string[]; en: string[] }>> {
  version: string
  /** A local calendar date, "YYYY-MM-DD". */
  date: string
}
