import type { Fragment, Node, Schema } from '@tiptap/pm/model'
import {
  type Fence,
  fenceAfter,
  readParagraphs,
  withLineFeeds,
  writeParagraphs,
} from './markdown.ts'
import { newSegmentId, type Run } from './runs.ts'

export interface TranscriptSegment {
  id: string
  speakerId: string
  tc: string
  /** Markdown. */
  text: string
  /** The text is as the machine wrote it. The editor always gives this field. */
  ai?: boolean | undefined
}

export type Segments = readonly TranscriptSegment[]

const FIRST_TC = '00:00'

export function segmentsEqual(a: Segments, b: Segments): boolean {
  return (
    a.length === b.length &&
    a.every(({ id, text, speakerId, tc, ai }, index) => {
      const other = b[index]
      return (
        id === other?.id &&
        text === other.text &&
        speakerId === other.speakerId &&
        tc === other.tc &&
        Boolean(ai) === Boolean(other.ai)
      )
    })
  )
}

/** Neighbours that share an id become one segment; a later repeat of an id gets a new one. */
function withUniqueIds(segments: Segments): TranscriptSegment[] {
  const unique: TranscriptSegment[] = []
  const used = new Set<string>()

  for (const [index, segment] of segments.entries()) {
    const last = unique.at(-1)
    if (last && segments[index - 1]?.id === segment.id) last.text += `\n\n${segment.text}`
    else {
      const taken = segment.id === '' || used.has(segment.id)
      unique.push({ ...segment, id: taken ? newSegmentId() : segment.id })
    }
    used.add(segment.id)
  }
  return unique
}

/** A text together with the paragraphs that it stands for, below the fence that is open there. */
interface Writing {
  text: string
  paragraphs: Fragment[]
  fence: Fence
}

const lineEnds = (text: string) => text.match(/\r\n?|\n/g) ?? []

/** Gives the lines before and after an edit the ends that they had, and `newEnd` to the first. */
function withLineEndsOf(stored: string, text: string, newEnd: string): string {
  const ends = lineEnds(stored)
  const before = withLineFeeds(stored.trimEnd()).split('\n')
  const lines = text.split('\n')
  const removed = before.length - lines.length
  const edited = lines.findIndex((line, index) => line !== before[index])
  const isBefore = (index: number) => edited < 0 || index < edited
  const endOf = (index: number) =>
    ends[isBefore(index) ? index : Math.max(edited, index + removed)] ?? ends.at(-1) ?? newEnd
  return lines.map((line, index) => (index === 0 ? line : endOf(index - 1) + line)).join('')
}

function standsFor(
  writing: Writing | undefined,
  paragraphs: Fragment[],
  fence: Fence,
): writing is Writing {
  // Code whose fence is gone needs other writing. Inside a fence any text stands for itself.
  if (writing?.fence !== undefined && fence === undefined) return false
  return (
    writing?.paragraphs.length === paragraphs.length &&
    writing.paragraphs.every((content, index) => paragraphs[index]?.eq(content))
  )
}

/**
 * Turns segments into a document and back. It remembers the text of every run, so that only edited
 * runs are written and all others go back byte for byte as they came. The segments of a document are
 * one text, in which fenced code may go on from one to the next.
 */
export function createSegmentCodec(
  schema: Schema,
  defaultSpeakerId: () => string,
  isDocument = false,
  outerFence?: Fence,
) {
  const loaded = new Map<string, Writing>()
  const written = new Map<string, Writing>()
  /**
   * The white space between a document's segments, by the segment that follows it, or by '' at the
   * end. It is no part of the text on screen.
   */
  const gaps = new Map<string, string>()
  let lineEnd = '\n'

  const shownText = (text: string) => (isDocument ? text.trimEnd() : text)
  const gapBefore = (id: string) => (isDocument ? (gaps.get(id) ?? lineEnd.repeat(2)) : '')

  const fenceBelow = (fence: Fence, text: string) =>
    isDocument ? fenceAfter(fence, text) : undefined

  function textOf(id: string, run: Run, fence: Fence): string {
    const paragraphs = run.paragraphs.map(({ node }) => node.content)
    const known = [loaded.get(id), written.get(id)].find((one) => standsFor(one, paragraphs, fence))
    if (known) return known.text

    const stored = loaded.get(id)?.text ?? ''
    const edited = writeParagraphs(schema, paragraphs, stored, fence)
    const text = withLineEndsOf(written.get(id)?.text ?? stored, edited, lineEnd)
    written.set(id, { text, paragraphs, fence })
    return text
  }

  return {
    toDoc(segments: Segments): Node {
      loaded.clear()
      written.clear()
      gaps.clear()
      if (isDocument) lineEnd = lineEnds(segments.map(({ text }) => text).join(''))[0] ?? '\n'
      const empty = { id: newSegmentId(), speakerId: defaultSpeakerId(), tc: FIRST_TC, text: '' }

      let fence = outerFence
      let gap = ''
      const nodes = withUniqueIds(segments.length > 0 ? segments : [empty]).flatMap((segment) => {
        const { id, speakerId, tc } = segment
        const text = shownText(segment.text)
        const paragraphs = readParagraphs(schema, text, fence)
        loaded.set(id, { text, paragraphs, fence })
        gaps.set(id, gap)
        gap = segment.text.slice(text.length)
        fence = fenceBelow(fence, text)
        const attrs = { segmentId: id, speakerId, tc }
        return paragraphs.map((content) => schema.node('paragraph', attrs, content))
      })
      gaps.set('', gap)
      return schema.topNodeType.create(null, nodes)
    },

    /** A segment keeps the `ai` flag that it has in `baseline` only while its text is the same. */
    toSegments(runs: Run[], baseline: Segments): TranscriptSegment[] {
      const before = new Map(baseline.map((segment) => [segment.id, segment]))
      let fence = outerFence

      return runs.map((run, index) => {
        const id = run.segmentId ?? newSegmentId()
        const shown = textOf(id, run, fence)
        const text = shown + gapBefore(runs[index + 1]?.segmentId ?? '')
        fence = fenceBelow(fence, shown)
        const old = before.get(id)
        return {
          id,
          speakerId: run.speakerId || defaultSpeakerId(),
          tc: run.tc ?? FIRST_TC,
          text,
          ai: old?.text === text && Boolean(old.ai),
        }
      })
    },
  }
}
