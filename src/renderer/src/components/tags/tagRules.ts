import { foldLetters } from '../../../../shared/foldLetters.ts'

export type Tags = readonly string[]
/** Gives the list with one change made, or the very same list when there is nothing to change. */
export type TagChange = (tags: Tags) => Tags

const MAX_SUGGEST = 8

/** Tags that differ only in case are one tag. */
const sameTag = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

export function hasTag(tags: Tags, tag: string): boolean {
  return tags.some((other) => sameTag(other, tag))
}

/** Like `withRenamedTag`, this gives back the very same list when there is nothing to change. */
export function withAddedTag(tags: Tags, typed: string): Tags {
  const tag = typed.trim()
  return tag && !hasTag(tags, tag) ? [...tags, tag] : tags
}

export function withRenamedTag(tags: Tags, old: string, typed: string): Tags {
  const name = typed.trim()
  const others = tags.filter((tag) => tag !== old)
  if (!name || name === old || hasTag(others, name)) return tags
  return tags.map((tag) => (tag === old ? name : tag))
}

export function withToggledTag(selected: Tags, tag: string): string[] {
  return hasTag(selected, tag)
    ? selected.filter((other) => !sameTag(other, tag))
    : [...selected, tag]
}

export function tagsMatching(tags: Tags, typed: string): string[] {
  const part = foldLetters(typed.trim())
  return tags.filter((tag) => foldLetters(tag).includes(part))
}

export function suggestTags(allTags: Tags, own: Tags, typed: string) {
  const matches = tagsMatching(allTags, typed).filter((tag) => !hasTag(own, tag))
  const listed = matches.slice(0, MAX_SUGGEST)
  return { listed, more: matches.length - listed.length }
}

/** The meetings' tags, most used first, each written as it was first met. */
export function distinctTagsByFrequency(meetings: readonly { tags: Tags }[]): string[] {
  const uses = new Map<string, { label: string; count: number }>()
  for (const tag of meetings.flatMap((meeting) => meeting.tags)) {
    const { label, count } = uses.get(tag.toLowerCase()) ?? { label: tag, count: 0 }
    uses.set(tag.toLowerCase(), { label, count: count + 1 })
  }
  return [...uses.values()]
    .sort((one, other) => other.count - one.count || one.label.localeCompare(other.label))
    .map(({ label }) => label)
}
