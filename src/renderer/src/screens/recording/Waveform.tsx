/*
 * Draws a row of decorative bars, hidden from screen readers, whose class changes when the
 * recording is paused.
 */
import { classNames } from '@kelo/ui'
import { usePaused } from './Transport.tsx'

/**
 * The delays run from 0 to 950 ms and none repeats, so they can serve as keys; the heights could
 * not, as 30 occurs twice.
 */
const BARS = [18, 32, 46, 24, 52, 30, 40, 20, 48, 34, 26, 44, 16, 38, 50, 28, 42, 22, 36, 30].map(
  (height, index) => ({ height, animationDelay: `${index * 50}ms` }),
)

/** A sign of life, which does not follow the audio. */
export function Waveform() {
  const paused = usePaused()
  return (
    <div className={classNames('rec-wave', paused && 'paused')} aria-hidden>
      {BARS.map((bar) => (
        <span key={bar.animationDelay} style={bar} />
      ))}
    </div>
  )
}
