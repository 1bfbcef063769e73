/*
 * Draws the blocks of a day column, for calendar events and for recordings. Both kinds work out an
 * accessible name and hand it, with the shared props, to one common button, which takes its place
 * from blockBox and reports a click with its segment and its own element. The label is cut to the
 * number of lines that blockLines allows for the height from blockHeight, the same height that
 * blockBox gives the button, so the text and its box agree.
 */
import { classNames, Icon } from '@kelo/ui'
import type { CalendarConnectionSummary } from '@kelo/validation'
import type { CSSProperties, ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { calendarColors } from '../calSlot.ts'
import { eventTitle } from '../formats.ts'
import type { ContentGlyph, GridEvent } from '../week/mergeLinkedMeetings.ts'
import type { RecordingInterval } from '../week/recordingIntervals.ts'
import { blockBox, blockHeight, blockLines, fmtMin, TALL_PX } from './geometry.ts'
import type { GridSegment, OnSelect } from './gridItems.ts'
import './block.css'

interface BlockProps {
  seg: GridSegment
  /** The largest `overflowOffsetPx` of the block's day. */
  deepestOffsetPx: number
  highlighted: boolean
  onSelect: OnSelect
}

interface FrameProps extends BlockProps {
  /**
   * As the aria-label it replaces the button's content for screen readers, so what they should
   * announce has to be in here.
   */
  name: string
  className?: string
  /**
   * Spread after the box, so a property with the same name in here would win over the block's
   * place.
   */
  colors?: CSSProperties
  children: ReactNode
}

/**
 * Minutes 600 and 630 give "10:00 - 10:30". The visible label shows just the start, so the end is
 * told through the accessible name.
 */
const timesOf = ({ startMin, endMin }: GridSegment) => `${fmtMin(startMin)} - ${fmtMin(endMin)}`

function BlockFrame(props: FrameProps) {
  const { seg, deepestOffsetPx, highlighted, onSelect, name, className, colors, children } = props
  return (
    <button
      type="button"
      className={classNames(
        'cal-block',
        className,
        seg.continuesBefore && 'continues-before',
        seg.continuesAfter && 'continues-after',
        highlighted && 'highlighted',
      )}
      style={{ ...blockBox(seg, deepestOffsetPx), ...colors }}
      aria-label={name}
      aria-haspopup="dialog"
      onClick={({ currentTarget }) => onSelect(seg, currentTarget)}
    >
      {children}
    </button>
  )
}

interface BlockLabelProps {
  time: string
  title: string
  lines: number
  /**
   * A glyph serves as its own React key, so the list must not hold the same one twice.
   */
  glyphs?: ContentGlyph[]
}

function BlockLabel({ time, title, lines, glyphs = [] }: BlockLabelProps) {
  return (
    <span className="cal-block-label" data-lines={lines} style={{ WebkitLineClamp: lines }}>
      {glyphs.length > 0 && (
        <span className="cal-block-glyphs">
          {glyphs.map((glyph) => (
            <Icon key={glyph} name={glyph} size={11} stroke={2.25} />
          ))}
        </span>
      )}
      <span className="cal-block-time">{time}</span>{' '}
      <span className="cal-block-title">{title}</span>
    </span>
  )
}

interface EventBlockProps extends BlockProps {
  event: GridEvent
  /**
   * Undefined when the map has no calendar for the event. A synthetic event then loses its colour,
   * and the name is left out of the accessible name.
   */
  connection?: CalendarConnectionSummary
}

export function EventBlock({ event, connection, ...block }: EventBlockProps) {
  const { t } = useTranslation('calendar')
  const { glyphs = [] } = event
  const title = eventTitle(event.title)
  const height = blockHeight(block.seg)
  // False for a low block, and then no location is drawn and no line is kept back for it. A block
  // of 72 px passes the limit of 64: floor((72 - 4) / 15) gives 4 lines, of which the label gets
  // 3.
  const location = height >= TALL_PX && event.location
  const contents = glyphs.map((glyph) => t(`linked.glyph.${glyph}`))
  // What is left of an event whose calendar has been deleted has no colour.
  const isNeutral = event.synthetic && !connection

  return (
    <BlockFrame
      {...block}
      name={[timesOf(block.seg), title, connection?.name, ...contents].filter(Boolean).join(', ')}
      colors={isNeutral ? undefined : calendarColors(event.connectionId)}
    >
      <BlockLabel
        time={fmtMin(block.seg.startMin)}
        title={title}
        lines={blockLines(height, location ? 1 : 0)}
        glyphs={glyphs}
      />
      {location && <span className="cal-block-location ellipsis">{location}</span>}
    </BlockFrame>
  )
}

export function RecordingBlock(props: BlockProps & { recording: RecordingInterval }) {
  const { t } = useTranslation('calendar')
  // The recording is taken out here, so that the frame gets just the props it shares with event
  // blocks. No colours are passed, which leaves the look to the "recording" class.
  const { recording, ...block } = props
  const { title, glyph } = recording
  const label = glyph === 'doc' ? 'recording.noteLabel' : 'recording.label'

  return (
    <BlockFrame
      {...block}
      name={t(label, { title, time: timesOf(block.seg) })}
      className="recording"
    >
      <BlockLabel
        time={fmtMin(block.seg.startMin)}
        title={title}
        lines={blockLines(blockHeight(block.seg))}
      />
    </BlockFrame>
  )
}
