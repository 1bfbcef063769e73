import { useState } from 'react'
import { useSummaryGeneration } from './summary/useSummaryGeneration.ts'

export type ScreenMemory = ReturnType<typeof useScreenMemory>

/** The little that the screen carries from one meeting to the next. All else starts afresh. */
export function useScreenMemory(meetingId: string | null) {
  const [plainTextFor, setPlainTextFor] = useState<string | null>(null)

  return {
    summary: useSummaryGeneration(meetingId),
    plainText: plainTextFor === meetingId,
    setPlainText: (on: boolean) => setPlainTextFor(on ? meetingId : null),
  }
}
