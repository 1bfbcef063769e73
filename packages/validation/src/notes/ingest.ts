/*
 * Turns a value of unknown shape into notes that keep the list's rules. Each item passes in order
 * through the text check, the choice of an id and the readers of type and time, and a bad id, type
 * or time costs only that field. The set of taken ids grows along the way, so the first note with
 * an id keeps it. The budget is applied last, to the normalised texts.
 */
import type { MeetingNote } from '@kelo/shared-types'
import {
  clampNotesToBudget,
  NOTE_AT_SEC_MAX,
  NOTE_ID_MAX,
  NOTE_TYPES,
  normalizeNoteText,
} from './rules.ts'

/**
 * A minter may repeat itself without end, so after this many tries the ids are counted instead.
 */
const MINT_ATTEMPTS = 8

export function isUsableId(value: unknown): value is string {
  return typeof value === 'string' && value.length >= 1 && value.length <= NOTE_ID_MAX
}

/** Makes valid notes that fit the budget out of anything: repairs what it can, drops the rest. */
export function ingestNotes(value: unknown, mintId: () => string): MeetingNote[] {
  if (!Array.isArray(value)) return []
  const taken = new Set<string>()
  const notes: MeetingNote[] = []
  for (const item of value) {
    if (!isRecord(item) || typeof item.text !== 'string') continue
    const text = normalizeNoteText(item.text)
    // A blank note goes before its id is taken, so a later note can still keep that id.
    if (!text) continue
    const id = isUsableId(item.id) && !taken.has(item.id) ? item.id : freshId(taken, mintId)
    taken.add(id)
    notes.push({ id, text, ...readType(item.type), ...readTime(item.atSec) })
  }
  return clampNotesToBudget(notes)
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}

function freshId(taken: ReadonlySet<string>, mintId: () => string): string {
  for (let attempt = 0; attempt < MINT_ATTEMPTS; attempt++) {
    const id = mintId()
    if (isUsableId(id) && !taken.has(id)) return id
  }
  // With "note-2" and "x" taken, counting starts at 2, finds "note-2" in use and gives "note-3".
  let n = taken.size
  while (taken.has(`note-${n}`)) n++
  return `note-${n}`
}

function readType(value: unknown): Pick<MeetingNote, 'type'> {
  const type = NOTE_TYPES.find((known) => known === value)
  return type ? { type } : {}
}

function readTime(value: unknown): Pick<MeetingNote, 'atSec'> {
  // NaN and the infinities leave the note untimed; they are not clamped to a bound.
  if (typeof value !== 'number' || !Number.isFinite(value)) return {}
  return { atSec: Math.min(NOTE_AT_SEC_MAX, Math.max(0, Math.round(value))) }
}
