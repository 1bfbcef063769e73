import { type CSSProperties, type KeyboardEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { clamp } from '../../../lib/clamp.ts'
import { playback, usePlaybackTime } from '../../../playback/playback.ts'
import { useAppActions } from '../../../state/useApp.ts'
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
  const { seekMeetingAudio } = useAppActions()
  const time = usePlaybackTime()
  // The player reports a seek only once it is over; until then the thumb stays where it was put.
  const [sought, setSought] = useState<{ from: number; to: number } | null>(null)
  if (sought && (sought.from !== time || !current)) setSought(null)

  // While the thumb is dragged the sound goes on, or it would be over at the far end.
  const [dragged, setDragged] = useState<number | null>(null)
  const position = dragged ?? (current ? (sought?.to ?? time) : 0)
  const played = Math.min(position, total)

  // Screen readers speak every change of a focused slider, over the meeting's own voices. While the
  // keyboard has it, its value follows only the user; the thumb is drawn where the sound is.
  const [told, setTold] = useState<number | null>(null)
  const value = Math.min(told ?? position, total)
  const share = (seconds: number) => (total > 0 ? seconds / total : 0)
  // React's types know no custom properties.
  const fill = {
    '--played': `${share(played) * 100}%`,
    '--ahead': share(played - value),
  } as CSSProperties

  function seek(to: number) {
    if (told !== null) setTold(to)
    setSought({ from: time, to })
    playback.seek(meetingId, to)
  }

  function endDrag() {
    // The sound may have reached its end meanwhile.
    if (dragged !== null) current ? seek(dragged) : seekMeetingAudio(dragged)
    setDragged(null)
  }

  function stepByKey(event: KeyboardEvent<HTMLInputElement>) {
    const step = SECONDS_BY_KEY[event.key]
    // The range's own keys, too, go on from where the sound is.
    if (step === undefined && /^(Arrow|Page)/.test(event.key)) {
      event.currentTarget.valueAsNumber = played
    }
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
        disabled={disabled && dragged === null}
        aria-label={t('seekAriaLabel')}
        aria-valuetext={formatPlayerTime(told ?? position)}
        onFocus={({ target }) => target.matches(':focus-visible') && setTold(played)}
        onBlur={() => setTold(null)}
        onPointerDown={(event) => {
          setTold(null)
          setDragged(event.button === 0 ? played : null)
        }}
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
