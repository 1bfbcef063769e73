import { useEffect, useEffectEvent, useState } from 'react'

/** A wait as "0:42", rounded up to whole seconds. */
export function formatCountdown(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000))
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

/** The milliseconds left until `deadline`, read anew once a second while any are left. */
export function useWait(deadline: number | null, now: () => number): number {
  const [clock, setClock] = useState(() => ({ deadline, time: now() }))
  if (clock.deadline !== deadline) setClock({ deadline, time: now() })

  const wait = deadline === null ? 0 : Math.max(0, deadline - clock.time)
  const waiting = wait > 0
  const tick = useEffectEvent(() => setClock({ deadline, time: now() }))
  useEffect(() => {
    if (!waiting) return
    const timer = setInterval(() => tick(), 1000)
    return () => clearInterval(timer)
  }, [waiting])
  return wait
}
