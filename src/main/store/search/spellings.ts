import type { Connection } from '../database/sqlite.ts'

/** Bounds a search for a long text in which nearly every word could be spelled in two ways. */
const MAX_SPELLINGS = 64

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
    const others = combine(letters).filter((spelling) => spelling !== word)
    return [word, ...others.filter((spelling) => occurrence.get(spelling))]
  }

  return function spellingsOf(text: string): string[] {
    const parts = text.toLowerCase().split(/([\p{L}\p{N}]*[её][\p{L}\p{N}]*)/u)
    return combine(parts.map((part) => (/[её]/.test(part) ? spellingsOfWord(part) : [part])))
  }
}

/** Every text that takes one of the options for each of its parts, or the first where it is many. */
function combine(parts: readonly string[][]): string[] {
  return parts.reduce(
    (texts, options) => {
      const open = texts.length * options.length > MAX_SPELLINGS ? options.slice(0, 1) : options
      return texts.flatMap((text) => open.map((option) => text + option))
    },
    [''],
  )
}
