import type { Meeting } from '@kelo/shared-types'
import { useEffect, useState } from 'react'
import { useAppState } from '../../../state/useApp.ts'

const REVEAL_MS = 1400

/** True for a moment after a split has finished before the user's eyes. */
export function useReveal({ diarizationStatus: status }: Meeting): boolean {
  const seeking = useAppState((s) => s.pendingSeekSeconds !== null)
  const [seen, setSeen] = useState(status)
  const [reveal, setReveal] = useState(false)

  if (status !== seen) {
    setSeen(status)
    // Turns that are still moving in would spoil the scroll to a citation.
    setReveal(status === 'done' && !seeking)
  }

  useEffect(() => {
    if (!reveal) return
    const timer = setTimeout(() => setReveal(false), REVEAL_MS)
    return () => clearTimeout(timer)
  }, [reveal])

  return reveal
}
