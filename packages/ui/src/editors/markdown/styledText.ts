import type { Fragment, Mark } from '@tiptap/pm/model'

/** The marks that Markdown writes around a text, outermost first. */
const STYLES = ['bold', 'italic', 'strike', 'link', 'code']
const WORD_CHARACTER = /[\p{L}\p{N}]/u
/** Two characters of one word, in writing that has spaces between words. */
const WITHIN_WORD = /[\p{Lu}\p{Ll}\p{N}]{2}/u
const SPACE = /\s/
/** An address that a link can hold without angle brackets: its parentheses come in pairs. */
const PLAIN_ADDRESS = /^(?:[^\s()<>\\]|\([^\s()<>\\]*\))*$/

export interface Range {
  mark: Mark
  from: number
  to: number
}

/** Inline content as one text, in which a hard break is a line feed, and the ranges of its marks. */
export interface StyledText {
  text: string
  ranges: Range[]
  /** Offsets of the characters that had a backslash before them. */
  escaped: number[]
}

export const isCode = (range: Range) => range.mark.type.name === 'code'
const styleIndex = (mark: Mark) => STYLES.indexOf(mark.type.name)

export function toStyledText(content: Fragment): StyledText {
  const styled: StyledText = { text: '', ranges: [], escaped: [] }
  const lastOfType = new Map<string, Range>()

  for (const node of content.content) {
    const from = styled.text.length
    styled.text += node.text ?? '\n'
    const to = styled.text.length

    for (const mark of node.isText ? node.marks : []) {
      const last = lastOfType.get(mark.type.name)
      if (mark.type.name === 'escaped') {
        for (const { index } of node.textContent.matchAll(/[!-/:-@[-`{-~]/g)) {
          styled.escaped.push(from + index)
        }
      } else if (last?.to === from && last.mark.eq(mark)) last.to = to
      else if (!mark.attrs.bare) {
        const range = { mark, from, to }
        styled.ranges.push(range)
        lastOfType.set(mark.type.name, range)
      }
    }
  }
  return styled
}

/** A marker that touches a space on its inner side would not count as one. */
function withoutEdgeSpaces(text: string, range: Range): Range {
  let { from, to } = range
  if (isCode(range)) return range
  while (from < to && SPACE.test(text.charAt(from))) from += 1
  while (from < to && SPACE.test(text.charAt(to - 1))) to -= 1
  return { mark: range.mark, from, to }
}

/** Emphasis cannot both begin and end within a word, so it begins with that word. */
function fromWordStart(text: string, range: Range): Range {
  let { from } = range
  const isInWord = (at: number) => WITHIN_WORD.test(text.slice(Math.max(0, at - 1), at + 1))
  if (range.mark.type.name === 'link' || !isInWord(range.to)) return range
  while (isInWord(from)) from -= 1
  return { ...range, from }
}

function byOpening(a: Range, b: Range): number {
  return a.from - b.from || b.to - a.to || styleIndex(a.mark) - styleIndex(b.mark)
}

/**
 * The ranges in the order in which they open, cut so that each closes inside the one around it, and
 * after them the code, which goes innermost.
 */
export function nestRanges({ text, ranges }: StyledText): Range[] {
  const trimmed = (range: Range) => withoutEdgeSpaces(text, range)
  const isOuter = (range: Range) => !isCode(range)
  // The next range to open is the last one.
  const queue = ranges
    .filter(isOuter)
    .map((range) => fromWordStart(text, trimmed(range)))
    .sort((a, b) => byOpening(b, a))
  const nested: Range[] = []
  let open: Range[] = []

  for (let range = queue.pop(); range; range = queue.pop()) {
    const { from, to } = range
    if (from === to) continue
    open = open.filter((outer) => outer.to > from)
    const limit = open.at(-1)?.to ?? to
    if (to > limit) {
      const rest = trimmed({ ...range, from: limit })
      queue.splice(queue.findLastIndex((next) => byOpening(next, rest) > 0) + 1, 0, rest)
      range = trimmed({ ...range, to: limit })
    }
    nested.push(range)
    open.push(range)
  }
  return [...nested, ...ranges.filter(isCode)]
}

/** Cuts code wherever another range begins or ends within it, since no marker counts inside code. */
export function cutCode(ranges: Range[]): Range[] {
  const edges = ranges.flatMap((range) => (isCode(range) ? [] : [range.from, range.to]))
  return ranges.flatMap((range) => {
    if (!isCode(range)) return range
    const inside = edges.filter((at) => at > range.from && at < range.to)
    const cuts = [...new Set([...inside, range.to])].sort((a, b) => a - b)
    return cuts.map((to, index) => ({ ...range, from: cuts[index - 1] ?? range.from, to }))
  })
}

/** For each visible character, the set of styles on it as bits. */
function coverage(text: string, ranges: Range[]): Uint8Array {
  const styles = new Uint8Array(text.length)
  for (const { mark, from, to } of ranges) {
    const bit = 1 << styleIndex(mark)
    for (let at = from; at < to; at += 1) {
      if (!SPACE.test(text.charAt(at))) styles[at] = (styles[at] ?? 0) | bit
    }
  }
  return styles
}

export function looksTheSame(a: StyledText, b: StyledText): boolean {
  if (a.text !== b.text) return false
  const other = coverage(b.text, b.ranges)
  return coverage(a.text, a.ranges).every((styles, at) => styles === other[at])
}

/** The shortest run of backticks, of at least `min`, that is longer than any inside the code. */
export function backticksAround(code: string, min: number): string {
  const longest = (code.match(/`+/g) ?? []).reduce((max, run) => Math.max(max, run.length), 0)
  return '`'.repeat(Math.max(min, longest + 1))
}

function linkTarget({ href, title }: Mark['attrs']): string {
  const address = String(href)
  const target = PLAIN_ADDRESS.test(address) ? address : `<${address.replace(/[<>\\]/g, '\\$&')}>`
  return title ? `${target} "${String(title).replace(/["\\]/g, '\\$&')}"` : target
}

/** What Markdown writes before and after a range. */
export function delimiters(text: string, range: Range): [string, string] {
  const { mark, from, to } = range
  if (mark.type.name === 'link') return ['[', `](${linkTarget(mark.attrs)})`]

  if (isCode(range)) {
    const code = text.slice(from, to)
    const ticks = backticksAround(code, 1)
    const padding = /^`|`$|^ .*\S.* $/.test(code) ? ' ' : ''
    return [ticks + padding, padding + ticks]
  }

  // Underscores mark nothing inside a word.
  const insideWord = WORD_CHARACTER.test(text.charAt(from - 1) + text.charAt(to))
  const marker = String(mark.attrs.marker)
  const usable = insideWord ? marker.replaceAll('_', '*') : marker
  return [usable, usable]
}
