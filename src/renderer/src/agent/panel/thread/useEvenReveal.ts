import { useEffect, useEffectEvent, useState } from 'react'
import { prefersReducedMotion } from '../../../lib/reducedMotion.ts'
import { createPacer, keepShown } from './reveal.ts'

type Pacer = ReturnType<typeof createPacer>

const allAtOnce: Pacer = (_shown, text) => text

/**
 * The part of an answer to show now, which grows at most once per frame however fast the text
 * arrives. An answer that was complete from the start is shown whole.
 */
export function useEvenReveal(text: string, active: boolean): string {
  const [revealed, setRevealed] = useState(active ? '' : text)
  const shown = keepShown(revealed, text, active)
  if (shown !== revealed) setRevealed(shown)

  const advance = useEffectEvent((pace: Pacer, nowMs: number) =>
    setRevealed(pace(shown, text, active, nowMs)),
  )

  // New text does not restart the loop, or deltas that come faster than frames would starve it.
  const isBehind = shown.length < text.length
  useEffect(() => {
    if (!isBehind) return
    const pace = prefersReducedMotion() ? allAtOnce : createPacer()
    let request = requestAnimationFrame(function frame(nowMs) {
      request = requestAnimationFrame(frame)
      advance(pace, nowMs)
    })
    return () => cancelAnimationFrame(request)
  }, [isBehind])

  return shown
}
