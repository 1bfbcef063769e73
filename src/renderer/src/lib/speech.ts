import { useEffect } from 'react'
import { createStore } from './store.ts'

/** The last few things said, so that none is lost when two happen at once. */
const MAX_SENTENCES = 3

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
  speech.set(({ sentences }) => ({ sentences: [...sentences, sentence].slice(-MAX_SENTENCES) }))
}

/** Says a text once when it appears, and again only after it was another or none. */
export function useSaid(text: string | false | null | undefined): void {
  useEffect(() => say(text), [text])
}
