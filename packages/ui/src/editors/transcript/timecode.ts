import { formatNoteTc } from '@kelo/validation'

/** The seconds of "MM:SS" or "H:MM:SS", or null for anything else. */
export function parseTc(tc: string): number | null {
  const match = /^(?:(\d+):)?(\d+):(\d+)$/.exec(tc.trim())
  if (!match) return null
  const [hours, minutes, seconds] = [Number(match[1] ?? 0), Number(match[2]), Number(match[3])]
  return minutes < 60 && seconds < 60 ? hours * 3600 + minutes * 60 + seconds : null
}

/**
 * Estimates the moment at `ratio` of a turn that lasts until `nextTc`, or else until the meeting's
 * end. Without a usable end the estimate is the turn's own start.
 */
export function interpolateTc(
  startTc: string,
  nextTc: string | null,
  ratio: number,
  endSec?: number,
): string {
  const start = parseTc(startTc)
  const next = nextTc === null ? Math.ceil(endSec ?? Number.NaN) : parseTc(nextTc)
  if (start === null || next === null || !Number.isFinite(next) || next <= start) return startTc

  const share = Number.isFinite(ratio) ? Math.max(0, ratio) : 0
  return formatNoteTc(Math.min(start + Math.floor(share * (next - start)), next - 1))
}
