import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { prefersReducedMotion } from '../../../lib/browser/reducedMotion.ts'
import { createPacer, keepShown } from './reveal.ts'

const allAtOnce: ReturnType<typeof createPacer> = (_shown, text) => text

/**
 * The part of an answer to show now, which grows at most once per frame however fast the text
 * arrives. An answer that was complete from the start is shown whole.
 */
export function useEvenReveal(text: string, active: boolean): string {
  const [revealed, setRevealed] = useState(active ? '' : text)
  const shown = keepShown(revealed, text, active)
  if (shown !== revealed) setRevealed(shown)

  // A frame writes here too, so that the next one goes on from it even if no render came between.
  const latest = useRef({ shown, text, active })
  useLayoutEffect(() => {
    latest.current = { shown, text, active }
  })

  // New text does not restart the loop, or deltas that come faster than frames would starve it.
  const isBehind = shown.length < text.length
  useEffect(() => {
    if (!isBehind) return
    const pace = prefersReducedMotion() ? allAtOnce : createPacer()
    let request = requestAnimationFrame(function frame(nowMs) {
      request = requestAnimationFrame(frame)
      const now = latest.current
      now.shown = pace(now.shown, now.text, now.active, nowMs)
      setRevealed(now.shown)
    })
    return () => cancelAnimationFrame(request)
  }, [isBehind])

  return shown
}
