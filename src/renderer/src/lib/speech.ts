import { useEffect } from 'react'
import { createStore } from './store.ts'

/** A screen reader has taken a sentence by then. Left on the page, it would be met again in reading. */
const SAID_MS = 10_000

interface Sentence {
  id: number
  text: string
}

/** What `LiveRegion` reads out. */
export const speech = createStore<{ sentences: Sentence[] }>({ sentences: [] })

let count = 0

/** Has screen readers say what has happened, without interrupting them. */
export function say(text: string | false | null | undefined): void {
  if (!text) return
  count += 1
  const sentence = { id: count, text }
  speech.set(({ sentences }) => ({ sentences: [...sentences, sentence] }))
  setTimeout(
    () => speech.set(({ sentences }) => ({ sentences: sentences.filter((s) => s !== sentence) })),
    SAID_MS,
  )
}

/** Says a text once when it appears, and again only after it was another or none. */
export function useSaid(text: string | false | null | undefined): void {
  useEffect(() => say(text), [text])
}
