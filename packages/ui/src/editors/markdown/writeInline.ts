import type { Fragment } from '@tiptap/pm/model'
import {
  cutCode,
  delimiters,
  isCode,
  looksTheSame,
  nestRanges,
  type Range,
  type StyledText,
  toStyledText,
} from './styledText.ts'

/** How the written text will be read again. */
export interface Dialect {
  /** The characters that can be mistaken for markup. Has the `g` flag. */
  risky: RegExp
  /** The content that the Markdown reads as, or nothing when it reads as another kind of block. */
  read(markdown: string): Fragment | undefined
}

/** Bounds the characters that one search re-reads, so that a huge line cannot stall a save. */
const SEARCH_BUDGET = 4_000_000

function render(text: string, ranges: Range[], escapes: number[]): string {
  const inserted = new Map<number, string>()
  const inCode = new Uint8Array(text.length)

  for (const range of cutCode(ranges)) {
    const [open, close] = delimiters(text, range)
    inserted.set(range.from, (inserted.get(range.from) ?? '') + open)
    inserted.set(range.to, close + (inserted.get(range.to) ?? ''))
    if (isCode(range)) inCode.fill(1, range.from, range.to)
  }
  for (const at of new Set(escapes)) {
    if (!inCode[at]) inserted.set(at, `${inserted.get(at) ?? ''}\\`)
  }

  let markdown = ''
  let done = 0
  for (const [at, markup] of [...inserted].sort(([a], [b]) => a - b)) {
    markdown += text.slice(done, at) + markup
    done = at
  }
  // Two spaces make a line feed a hard break.
  return (markdown + text.slice(done)).replaceAll('\n', '  \n')
}

/** As many of the items as `accepts` takes together, found by halving the groups that it refuses. */
function mostAccepted<T>(items: T[], tries: number, accepts: (chosen: Set<T>) => boolean): Set<T> {
  let chosen = new Set<T>()
  const groups = [items]

  for (const [attempt, group] of groups.entries()) {
    if (attempt >= tries) break
    const more = new Set([...chosen, ...group])
    const half = Math.floor(group.length / 2)
    if (accepts(more)) chosen = more
    else if (half > 0) groups.push(group.slice(half), group.slice(0, half))
  }
  return chosen
}

/** The content with its marks and no further escapes, for a place where nothing is markup. */
export function writeUnchecked(content: Fragment): string {
  const styled = toStyledText(content)
  return render(styled.text, nestRanges(styled), styled.escaped)
}

/**
 * Markdown that reads back as the content, with a backslash only where it otherwise would not:
 * search, the clipboard and the agent all use the stored text as it is. A mark that Markdown cannot
 * express in its place is left out, so that it never turns into stray asterisks.
 */
export function writeInline(content: Fragment, dialect: Dialect): string {
  const styled: StyledText = toStyledText(content)
  const { text, escaped } = styled
  const write = (ranges: Range[], escapes: number[]) =>
    render(text, ranges, [...escaped, ...escapes])
  const readsBack = (ranges: Range[], escapes: number[]) => {
    const read = dialect.read(write(ranges, escapes))
    return read !== undefined && looksTheSame(toStyledText(read), { ...styled, ranges })
  }

  const ranges = nestRanges(styled)
  if (readsBack(ranges, [])) return write(ranges, [])

  const tries = Math.max(40, SEARCH_BUDGET / text.length)
  const risky = Array.from(text.matchAll(dialect.risky), (match) => match.index)
  const among = (chosen: Set<Range>) => ranges.filter((range) => chosen.has(range))
  const except = (harmless: Set<number>) => risky.filter((at) => !harmless.has(at))

  const kept = among(mostAccepted(ranges, tries, (chosen) => readsBack(among(chosen), risky)))
  const harmless = mostAccepted(risky, tries, (chosen) => readsBack(kept, except(chosen)))
  return write(kept, except(harmless))
}
