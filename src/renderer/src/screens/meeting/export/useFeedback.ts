import { useEffect, useState } from 'react'

const FEEDBACK_MS = 1500

/** The outcome that a button shows for a moment after its work. */
export function useFeedback<Outcome extends string>() {
  const [outcome, show] = useState<Outcome | null>(null)
  useEffect(() => {
    if (outcome === null) return
    const timer = setTimeout(() => show(null), FEEDBACK_MS)
    return () => clearTimeout(timer)
  }, [outcome])
  return [outcome, show] as const
}
