import { useEffect, useEffectEvent, useRef } from 'react'

/** Reports that a component has appeared: once, though strict mode runs its effects twice. */
export function useOnShown(report: () => void): void {
  const reported = useRef(false)
  const latest = useEffectEvent(report)
  useEffect(() => {
    if (!reported.current) latest()
    reported.current = true
  }, [])
}
