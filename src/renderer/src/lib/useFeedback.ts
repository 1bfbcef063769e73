import { useEffect, useState } from 'react'

const FEEDBACK_MS = 1500

/** The outcome that a button shows for a moment after its work. */
export function useFeedback<Outcome extends string>() {
  // Wrapped, so that the same outcome shown again gets its full moment again.
  const [shown, setShown] = useState<{ outcome: Outcome } | null>(null)
  useEffect(() => {
    if (shown === null) return
    const timer = setTimeout(() => setShown(null), FEEDBACK_MS)
    return () => clearTimeout(timer)
  }, [shown])
  return [shown?.outcome ?? null, (outcome: Outcome) => setShown({ outcome })] as const
}
