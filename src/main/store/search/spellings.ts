import type { Connection } from '../database/sqlite.ts'

/** Each costs a search of its own. A long text may hold many words that are found in two spellings. */
const MAX_SPELLINGS = 16
/** Of one word, before it is known which of them occur. */
const MAX_CANDIDATES = 64

/** The SQL expression for a lower-cased column in which «ё» is written as «е». */
export const withoutYo = (column: string) => `replace(${column}, 'ё', 'е')`

/**
 * Most people type «е» for «ё», while a recognizer writes either, and the full-text index tells the
 * two apart. So a phrase is looked for in each spelling whose words occur in the library.
 */
export function createSpellings(db: Connection) {
  db.exec(`CREATE VIRTUAL TABLE IF NOT EXISTS temp.search_words
    USING fts5vocab(main, search_fts, instance)`)
  const occurrence = db.prepare<[string]>('SELECT 1 FROM temp.search_words WHERE term = ? LIMIT 1')

  function spellingsOfWord(word: string): string[] {
    const letters = word.split(/([её])/).map((part) => (/^[её]$/.test(part) ? ['е', 'ё'] : [part]))
    const candidates = new Set([word, ...combine(letters, MAX_CANDIDATES)])
    const found = [...candidates].filter((spelling) => occurrence.get(spelling))
    return found.length > 0 ? found : [word]
  }

  return function spellingsOf(text: string): string[] {
    const parts = text.toLowerCase().split(/([\p{L}\p{N}]*[её][\p{L}\p{N}]*)/u)
    const options = parts.map((part) => (/[её]/.test(part) ? spellingsOfWord(part) : [part]))
    return combine(options, MAX_SPELLINGS)
  }
}

/** Every text that takes one of the options for each of its parts, or the first where it is many. */
function combine(parts: readonly string[][], limit: number): string[] {
  return parts.reduce(
    (texts, options) => {
      const open = texts.length * options.length > limit ? options.slice(0, 1) : options
      return texts.flatMap((text) => open.map((option) => text + option))
    },
    [''],
  )
}
