import { twoDigits } from '../../../shared/time.ts'

/** A position in audio: "1:05", "60:00". */
export function formatPosition(seconds: number): string {
  const whole = Math.floor(seconds)
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`
}

/** The time of a running recording: "05:07", "75:03". */
export function formatElapsed(seconds: number): string {
  return formatPosition(seconds).padStart('00:00'.length, '0')
}
