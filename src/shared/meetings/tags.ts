import { cutText, TAG_MAX, TAGS_MAX_COUNT } from '@kelo/validation'

/**
 * Trims, composes and cuts tags, and keeps the first spelling of those that differ only in letter
 * case.
 */
export function normalizeTags(tags: readonly string[]): string[] {
  const kept = new Map<string, string>()
  for (const raw of tags) {
    const tag = cutText(raw.trim().normalize(), TAG_MAX)
    if (tag !== '' && !kept.has(tag.toLowerCase())) kept.set(tag.toLowerCase(), tag)
  }
  return [...kept.values()].slice(0, TAGS_MAX_COUNT)
}

/** An empty selection filters nothing out. */
export function matchesAnyTag(
  meetingTags: readonly string[],
  selected: readonly string[],
): boolean {
  const carried = new Set(meetingTags.map((tag) => tag.toLowerCase()))
  return selected.length === 0 || selected.some((tag) => carried.has(tag.trim().toLowerCase()))
}
