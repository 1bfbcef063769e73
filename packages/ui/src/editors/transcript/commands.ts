import { closeHistory } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import { type Command, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { groupRuns, newSegmentId, type Run, retag, turnOf } from './runs.ts'
import { interpolateTc } from './timecode.ts'

const sizeOf = (paragraphs: Run['paragraphs'][number][]) =>
  paragraphs.reduce((size, { node }) => size + node.content.size, 0)

/** Splits the caret's turn in two, estimating the second one's timecode from the caret's place. */
export function splitTurn(endSec: number | undefined): Command {
  return (state, dispatch) => {
    const tr = state.tr.deleteSelection()
    const { $from } = tr.selection
    if (!(tr.selection instanceof TextSelection) || $from.depth !== 1) return false

    const index = $from.index(0)
    const runs = groupRuns(tr.doc)
    const runIndex = runs.findLastIndex((run) => run.paragraphs[0].index <= index)
    const paragraphs = runs[runIndex]?.paragraphs ?? []
    const before = $from.parentOffset + sizeOf(paragraphs.filter((one) => one.index < index))
    const turn = { ...turnOf($from.parent), segmentId: newSegmentId() }

    if (before === 0) tr.insert($from.before(), $from.parent.type.create(turn))
    else {
      const next = runs[runIndex + 1]
      const ratio = before / sizeOf(paragraphs)
      turn.tc &&= interpolateTc(turn.tc, next?.tc ?? null, ratio, next ? undefined : endSec)

      const following = paragraphs.filter((one) => one.index > index)
      retag(tr, following, turn)
      tr.split($from.pos, 1, [{ type: $from.parent.type, attrs: turn }])
    }
    dispatch?.(tr.scrollIntoView())
    return true
  }
}

function needsSpaceBetween(upper: Node, lower: Node): boolean {
  return /\S$/.test(upper.lastChild?.text ?? '') && /^\S/.test(lower.textContent)
}

function glue(tr: Transaction, run: Run): boolean {
  const [first, ...rest] = run.paragraphs
  const upper = tr.doc.maybeChild(first.index - 1)
  if (!upper) return false

  retag(tr, rest, turnOf(upper))
  tr.join(first.pos)
  if (needsSpaceBetween(upper, first.node)) tr.insert(first.pos - 1, upper.type.schema.text(' '))
  return true
}

const findRun = (doc: Node, segmentId: string) =>
  groupRuns(doc).find((run) => run.segmentId === segmentId)

/** Joins a turn to the one before it, whose id, speaker and timecode it takes. */
export function glueWithPrevious(segmentId: string): Command {
  return (state, dispatch) => {
    const tr = closeHistory(state.tr)
    const run = findRun(state.doc, segmentId)
    if (!run || !glue(tr, run)) return false
    // The focus comes into the text, where the next words are not meant for a turn out of sight.
    const $joint = tr.doc.resolve(tr.mapping.map(run.paragraphs[0].pos + 1))
    const withCaret = tr.doc.child(tr.selection.$from.index(0))
    const isUntouched = state.selection.eq(Selection.atStart(state.doc))
    if (isUntouched || turnOf(withCaret).segmentId !== turnOf($joint.parent).segmentId) {
      tr.setSelection(new TextSelection($joint))
    }
    dispatch?.(tr)
    return true
  }
}

/** The same from the keyboard, when the caret stands at either side of the gap between two turns. */
const glueAcross =
  (direction: -1 | 1): Command =>
  (state, dispatch) => {
    const { $from, empty } = state.selection
    // An empty turn just goes away, and the next one keeps its speaker.
    if (!empty || (direction > 0 && $from.parent.content.size === 0)) return false

    const { tr } = state
    const gap = $from.pos + direction
    const run = groupRuns(state.doc).find((one) => one.paragraphs[0].pos === gap)
    if (!run || !glue(tr, run)) return false
    const caret = tr.mapping.map($from.pos, -direction)
    dispatch?.(tr.setSelection(TextSelection.create(tr.doc, caret)).scrollIntoView())
    return true
  }

export const glueBackward = glueAcross(-1)
export const glueForward = glueAcross(1)

export function reassign(segmentId: string, speakerId: string): Command {
  return (state, dispatch) => {
    const paragraphs = findRun(state.doc, segmentId)?.paragraphs ?? []
    if (paragraphs.every(({ node }) => turnOf(node).speakerId === speakerId)) return false

    const tr = closeHistory(state.tr)
    retag(tr, paragraphs, { speakerId })
    dispatch?.(tr)
    return true
  }
}

/** Moves the caret, or the selection's moving end, from a paragraph's edge into its neighbour. */
export function crossGap(direction: -1 | 1, extend: boolean): Command {
  return (state, dispatch) => {
    const { $head, anchor, empty } = state.selection
    if ($head.depth !== 1 || (!empty && !extend)) return false
    if ($head.pos !== (direction < 0 ? $head.start() : $head.end())) return false

    const head = $head.pos + 2 * direction
    if (head < 0 || head > state.doc.content.size) return false
    const selection = TextSelection.create(state.doc, extend ? anchor : head, head)
    dispatch?.(state.tr.setSelection(selection).scrollIntoView())
    return true
  }
}
