import { type CSSProperties, type KeyboardEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { clamp } from '../../../lib/clamp.ts'
import { playback, usePlaybackTime } from '../../../playback/playback.ts'
import { formatPlayerTime } from './playerTime.ts'

interface ScrubberProps {
  meetingId: string
  /** This meeting is the player's track. */
  current: boolean
  disabled: boolean
  total: number
}

// The range's own step is a hundredth of its length: half a minute of an ordinary meeting.
const SECONDS_BY_KEY: Record<string, number> = { ArrowLeft: -5, ArrowRight: 5 }

/** The only part of the screen that follows the playing position. */
export function Scrubber({ meetingId, current, disabled, total }: ScrubberProps) {
  const { t } = useTranslation('audioPlayer')
  const time = usePlaybackTime()
  // The player reports a seek only once it is over; until then the thumb stays where it was put.
  const [sought, setSought] = useState<{ from: number; to: number } | null>(null)
  if (sought && (sought.from !== time || !current)) setSought(null)

  // While the thumb is dragged the sound goes on, or it would be over at the far end.
  const [dragged, setDragged] = useState<number | null>(null)
  const position = current ? (dragged ?? sought?.to ?? time) : 0
  const value = Math.min(position, total)
  // React's types know no custom properties.
  const fill = { '--played': `${total > 0 ? (value / total) * 100 : 0}%` } as CSSProperties

  function seek(to: number) {
    setSought({ from: time, to })
    playback.seek(meetingId, to)
  }

  function endDrag() {
    if (dragged !== null) seek(dragged)
    setDragged(null)
  }

  function stepByKey(event: KeyboardEvent) {
    const step = SECONDS_BY_KEY[event.key]
    if (step === undefined) return
    event.preventDefault()
    seek(clamp(position + step, 0, total))
  }

  return (
    <div className="scrubber">
      <input
        type="range"
        min={0}
        max={total}
        step="any"
        value={value}
        style={fill}
        disabled={disabled}
        aria-label={t('seekAriaLabel')}
        aria-valuetext={formatPlayerTime(position)}
        onPointerDown={(event) => setDragged(event.button === 0 ? value : null)}
        onPointerUp={endDrag}
        onPointerCancel={endDrag}
        onChange={({ target: { valueAsNumber: to } }) => {
          if (dragged === null) seek(to)
          else setDragged(to)
        }}
        onKeyDown={stepByKey}
      />
      <div className="scrubber-times mono muted">
        <span>{formatPlayerTime(position)}</span>
        <span>{formatPlayerTime(total)}</span>
      </div>
    </div>
  )
}
