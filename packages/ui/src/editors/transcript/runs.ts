import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { type Block, blocksOf } from '../document.ts'

/** What a paragraph knows of its segment. Pasted text arrives without any of it. */
export interface TurnAttrs {
  segmentId: string | null
  speakerId: string | null
  tc: string | null
}

/** Consecutive paragraphs with one segment id, which are one segment. */
export interface Run extends TurnAttrs {
  paragraphs: [Block, ...Block[]]
}

export function turnOf(paragraph: Node): TurnAttrs {
  const { segmentId, speakerId, tc } = paragraph.attrs
  return { segmentId, speakerId, tc }
}

export const newSegmentId = () => `seg-${crypto.randomUUID()}`

export function groupRuns(doc: Node): Run[] {
  const runs: Run[] = []
  for (const block of blocksOf(doc)) {
    const turn = turnOf(block.node)
    const last = runs.at(-1)
    if (last?.segmentId === turn.segmentId) last.paragraphs.push(block)
    else runs.push({ ...turn, paragraphs: [block] })
  }
  return runs
}

function hasText({ paragraphs }: Run): boolean {
  return paragraphs.some(({ node }) => node.children.some(({ text = '' }) => /\S/.test(text)))
}

/** The runs that hold text, or the first alone when none does. */
export function dropEmptyRuns(runs: Run[]): Run[] {
  const kept = runs.filter(hasText)
  return kept.length > 0 ? kept : runs.slice(0, 1)
}

export function speakersIn(doc: Node): string[] {
  const ids = dropEmptyRuns(groupRuns(doc)).flatMap((run) => run.speakerId || [])
  return [...new Set(ids)].sort()
}

export function retag(tr: Transaction, paragraphs: Block[], attrs: Partial<TurnAttrs>): void {
  for (const { node, pos } of paragraphs) {
    tr.setNodeMarkup(pos, undefined, { ...node.attrs, ...attrs })
  }
}

/**
 * Gives a run without an id, or with one that an earlier run has, an id of its own, and the speaker
 * and timecode of the run before it where it has none. `first` stands before the first run.
 */
export function identifyRuns(tr: Transaction, first: TurnAttrs): void {
  const used = new Set<string | null>()
  let previous = first

  for (const run of groupRuns(tr.doc)) {
    if (run.segmentId && !used.has(run.segmentId)) previous = run
    else {
      previous = {
        segmentId: newSegmentId(),
        speakerId: run.speakerId ?? previous.speakerId,
        tc: run.tc ?? previous.tc,
      }
      retag(tr, run.paragraphs, previous)
    }
    used.add(run.segmentId)
  }
}
