import { addDays } from '../../../../../shared/localDays.ts'
import { MINUTE_MS } from '../../../../../shared/time.ts'
import { createLanes } from './lanes.ts'
import type { RecordingInterval } from './recordingIntervals.ts'
import { DAY_MIN, type Interval, wallClockMinute } from './time.ts'

const TIMED_CAP = 300
const RECORDING_CAP = 100
const MAX_LANES = 4
const OVERFLOW_OFFSET_PX = 8
/** No block is drawn shorter, so a shorter item holds its lane this long. */
export const MIN_BLOCK_MIN = 20
/** An item without length still has to fall on a day. */
const MIN_EVENT_MS = MINUTE_MS

export interface TimedInput extends Interval {
  eventId: string
}

export type ItemSource<Event> =
  { kind: 'event'; event: Event } | { kind: 'recording'; recording: RecordingInterval }

/** The part of an item that falls on one day, in minutes of that day's wall clock. */
interface DayPiece {
  dayIndex: number
  startMin: number
  endMin: number
  layoutEndMin: number
  continuesBefore: boolean
  continuesAfter: boolean
}

interface Lane {
  lane: number
  laneCount: number
  /** Pieces beyond the last lane share it, each a little further to the right. */
  overflowOffsetPx: number
}

export type Placement = DayPiece & Lane
export type WeekSegment<Event> = ItemSource<Event> & Placement

export interface WeekLayout<Event> {
  /** Day by day, and by start within a day. */
  segments: WeekSegment<Event>[]
  hiddenEvents: number
  hiddenRecordings: number
}

interface Span {
  start: number
  end: number
}

interface Item<Event> extends Span {
  id: string
  source: ItemSource<Event>
}

/** A time that does not parse gives NaN, which overlaps nothing. */
function spanOf({ startUtc, endUtc }: Interval): Span {
  const start = Date.parse(startUtc)
  return { start, end: Math.max(Date.parse(endUtc), start + MIN_EVENT_MS) }
}

const overlap = (a: Span, b: Span) => a.start < b.end && a.end > b.start
const rankOf = ({ kind }: ItemSource<unknown>) => (kind === 'event' ? 0 : 1)

function itemOrder(a: Item<unknown>, b: Item<unknown>): number {
  return a.start - b.start || b.end - a.end || a.id.localeCompare(b.id)
}

function pieceOrder(a: ItemSource<unknown> & DayPiece, b: ItemSource<unknown> & DayPiece): number {
  return a.startMin - b.startMin || rankOf(a) - rankOf(b) || b.layoutEndMin - a.layoutEndMin
}

function pieceOf(item: Span, day: Span, dayIndex: number): DayPiece {
  const startMin = item.start <= day.start ? 0 : wallClockMinute(new Date(item.start))
  const endMin = item.end >= day.end ? DAY_MIN : wallClockMinute(new Date(item.end))
  return {
    dayIndex,
    startMin,
    endMin,
    layoutEndMin: Math.min(DAY_MIN, Math.max(endMin, startMin + MIN_BLOCK_MIN)),
    continuesBefore: item.start < day.start,
    continuesAfter: item.end > day.end,
  }
}

/** Runs of pieces that overlap, directly or through one another. */
function clustersOf<Piece extends DayPiece>(pieces: Piece[]): Piece[][] {
  const clusters: Piece[][] = []
  let end = 0
  for (const piece of pieces) {
    if (piece.startMin >= end) clusters.push([])
    clusters.at(-1)?.push(piece)
    end = Math.max(end, piece.layoutEndMin)
  }
  return clusters
}

function assignLanes<Piece extends DayPiece>(cluster: Piece[]): (Piece & Lane)[] {
  const lanes = createLanes()
  const placed = cluster.map((piece) => {
    return { piece, wanted: lanes.place(piece.startMin, piece.layoutEndMin) }
  })
  const laneCount = Math.min(lanes.count(), MAX_LANES)
  return placed.map(({ piece, wanted }) => {
    const lane = Math.min(wanted, MAX_LANES - 1)
    return { ...piece, lane, laneCount, overflowOffsetPx: (wanted - lane) * OVERFLOW_OFFSET_PX }
  })
}

/**
 * Places timed events and recordings on the days of a week, side by side where they overlap. Each
 * kind has a cap of its own, so that neither crowds out the other; the latest are left out.
 */
export function layoutWeek<Event extends TimedInput>(
  events: readonly Event[],
  days: readonly Date[],
  recordings: readonly RecordingInterval[] = [],
): WeekLayout<Event> {
  const daySpans = days.map((day) => ({ start: day.getTime(), end: addDays(day, 1).getTime() }))
  const inWeek = (items: Item<Event>[]) =>
    items.filter((item) => daySpans.some((day) => overlap(item, day))).sort(itemOrder)

  const eventItems = inWeek(
    events.map((event) => {
      return { ...spanOf(event), id: event.eventId, source: { kind: 'event', event } }
    }),
  )
  const recordingItems = inWeek(
    recordings.map((recording) => {
      return { ...spanOf(recording), id: recording.id, source: { kind: 'recording', recording } }
    }),
  )
  const kept = [...eventItems.slice(0, TIMED_CAP), ...recordingItems.slice(0, RECORDING_CAP)]

  return {
    segments: daySpans.flatMap((day, dayIndex) => {
      const pieces = kept
        .filter((item) => overlap(item, day))
        .map((item) => ({ ...item.source, ...pieceOf(item, day, dayIndex) }))
      return clustersOf(pieces.sort(pieceOrder)).flatMap(assignLanes)
    }),
    hiddenEvents: Math.max(0, eventItems.length - TIMED_CAP),
    hiddenRecordings: Math.max(0, recordingItems.length - RECORDING_CAP),
  }
}
