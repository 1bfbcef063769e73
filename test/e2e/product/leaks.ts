import fs from 'node:fs'
import path from 'node:path'

/** A named place, and all that has reached it. */
export type Sink = [place: string, content: string | Buffer]

/** The forms that a word takes in a text, in an address, and behind Basic authentication. */
function spellings(word: string): string[] {
  const base64 = [0, 1, 2].map((shift) =>
    Buffer.from(' '.repeat(shift) + word)
      .toString('base64')
      .slice(4, -4),
  )
  return [word, word.toLowerCase(), encodeURIComponent(word), ...base64]
}

/** The places that any of these words has reached. */
export function placesOf(words: string[], sinks: Sink[]): string[] {
  const wanted = words.flatMap(spellings)
  const reached = sinks.filter(([, content]) => wanted.some((word) => content.includes(word)))
  return [...new Set(reached.map(([place]) => place))].toSorted()
}

/** Of a running Kelo, whose temporary files may go at any moment. */
export function filesAsSinks(folder: string): Sink[] {
  return fs
    .readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .flatMap(({ parentPath, name }): Sink[] => {
      const file = path.join(parentPath, name)
      try {
        return [[name, fs.readFileSync(file)]]
      } catch (error) {
        if (fs.existsSync(file)) throw error
        return []
      }
    })
}
