const URL_CANDIDATE = /https?:\/\/[^\s<>"'`\\]+/gi
const TRAILING_PUNCTUATION = new Set('.,;:!?)]}»…')

interface DescriptionSegment {
  text: string
  /** Where it begins in the description. */
  at: number
  isLink: boolean
}

/** The address, if it is an http(s) one. Nothing else from a calendar is ever offered for opening. */
export function webAddress(text: string): URL | null {
  return /^https?:\/\//i.test(text) ? URL.parse(text) : null
}

export function withoutTrailingPunctuation(candidate: string): string {
  let end = candidate.length
  while (TRAILING_PUNCTUATION.has(candidate.charAt(end - 1))) end -= 1
  return candidate.slice(0, end)
}

/** Cuts a text into its web addresses and what stands between them, with nothing lost. */
export function splitDescription(text: string): DescriptionSegment[] {
  const segments: DescriptionSegment[] = []
  let at = 0
  function cutAt(end: number, isLink: boolean) {
    if (end > at) segments.push({ text: text.slice(at, end), at, isLink })
    at = end
  }

  for (const { 0: candidate, index } of text.matchAll(URL_CANDIDATE)) {
    const link = withoutTrailingPunctuation(candidate)
    if (!webAddress(link)) continue
    cutAt(index, false)
    cutAt(index + link.length, true)
  }
  cutAt(text.length, false)
  return segments
}
