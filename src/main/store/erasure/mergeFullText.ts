import type { Connection } from '../database/sqlite.ts'
import { inTurn } from './turns.ts'

const PAGES_A_TURN = 32

/**
 * A deletion only adds a note to the full-text index that a row is gone. Merging the whole index
 * follows these notes, and leaves no word that stood only in deleted text. The module's own
 * "secure-delete" makes an edit ten times slower, and still leaves a word behind now and then.
 */
export async function mergeFullText(db: Connection): Promise<void> {
  const command = db.prepare("INSERT INTO search_fts (search_fts, rank) VALUES ('merge', ?)")
  const totalChanges = db.prepare<[], number>('SELECT total_changes()').pluck()

  /** Tells whether there was anything to merge. */
  function merge(pages: number): boolean {
    const before = totalChanges.get() ?? 0
    command.run(pages)
    return (totalChanges.get() ?? 0) - before > 1
  }

  // The minus has every part of the index take part, also one that is large enough already.
  await inTurn(() => merge(-PAGES_A_TURN))
  while (await inTurn(() => merge(PAGES_A_TURN)));
}
