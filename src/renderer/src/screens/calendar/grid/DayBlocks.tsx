/*
 * Draws the blocks of one day out of the segments of the whole week. As it is memoised, it is
 * skipped while its props stay identical, which needs the same array, map and callback from the
 * parent.
 */
import { memo } from 'react'
import { EventBlock, RecordingBlock } from './Block.tsx'
import {
  type ConnectionById,
  type GridSegment,
  itemKey,
  meetingIdOf,
  type OnSelect,
} from './gridItems.ts'

interface DayBlocksProps {
  dayIndex: number
  /** Of the whole week. */
  segments: GridSegment[]
  connectionById: ConnectionById
  highlightId?: string
  onSelect: OnSelect
}

export const DayBlocks = memo(function DayBlocks(props: DayBlocksProps) {
  const { dayIndex, segments, connectionById, highlightId, onSelect } = props
  const ofDay = segments.filter((seg) => seg.dayIndex === dayIndex)
  // The 0 covers a day without blocks. blockBox divides by this value just for segments whose own
  // offset is not 0.
  const deepestOffsetPx = Math.max(0, ...ofDay.map((seg) => seg.overflowOffsetPx))

  return ofDay.map((seg) => {
    // Without the first check, items that belong to no meeting would light up whenever nothing is
    // highlighted, as undefined equals undefined.
    const highlighted = highlightId !== undefined && meetingIdOf(seg) === highlightId
    const block = { seg, deepestOffsetPx, highlighted, onSelect }
    return seg.kind === 'recording' ? (
      <RecordingBlock key={itemKey(seg)} {...block} recording={seg.recording} />
    ) : (
      <EventBlock
        key={itemKey(seg)}
        {...block}
        event={seg.event}
        connection={connectionById.get(seg.event.connectionId)}
      />
    )
  })
})
