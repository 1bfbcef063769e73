// An answer arrives in bursts. It is shown at an even pace, about a second and a half behind.

const REVEAL_BASE_CHARS_PER_SEC = 40
const REVEAL_CATCH_UP_SEC = 1.5
const REVEAL_FINISH_SEC = 0.8
/** After a stall or a hidden window the reveal goes on from where it was, without a jump. */
const MAX_FRAME_SEC = 0.1
const DEFAULT_FRAME_SEC = 1 / 60

const isLowSurrogate = (unit: number) => unit >= 0xdc00 && unit <= 0xdfff

/** What stays on screen of `shown` now that the answer reads `text`. */
export function keepShown(shown: string, text: string, active: boolean): string {
  if (text.startsWith(shown)) return shown
  // A final text that differs from the stream, by trimmed spaces for instance, is not typed again.
  if (!active) return text
  let common = 0
  while (shown[common] === text[common]) common += 1
  return text.slice(0, isLowSurrogate(text.charCodeAt(common)) ? common - 1 : common)
}

/** One run of frames. Each call gives the prefix of `text` to show at that frame's timestamp. */
export function createPacer() {
  let lastFrameMs: number | undefined
  let carry = 0
  let drain: { text: string; rate: number } | undefined

  function rateFor(text: string, backlog: number, active: boolean): number {
    if (active) return Math.max(REVEAL_BASE_CHARS_PER_SEC, backlog / REVEAL_CATCH_UP_SEC)
    // Fixed once: worked out anew from what is left, the pace would only ever approach the end.
    if (drain?.text !== text) {
      drain = { text, rate: Math.max(REVEAL_BASE_CHARS_PER_SEC, backlog / REVEAL_FINISH_SEC) }
    }
    return drain.rate
  }

  return (shown: string, text: string, active: boolean, nowMs: number): string => {
    const elapsed = lastFrameMs === undefined ? DEFAULT_FRAME_SEC : (nowMs - lastFrameMs) / 1000
    lastFrameMs = nowMs
    const rate = rateFor(text, text.length - shown.length, active)
    const position = shown.length + carry + Math.max(1, rate * Math.min(elapsed, MAX_FRAME_SEC))
    carry = position % 1
    const end = Math.floor(position)
    return text.slice(0, isLowSurrogate(text.charCodeAt(end)) ? end + 1 : end)
  }
}
