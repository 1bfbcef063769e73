import type { Connection } from '../database/sqlite.ts'
import { inTurn } from './turns.ts'

const PAGES_A_TURN = 32

/** Gives a function that merges a little, and tells whether there was anything to merge. */
function createMerge(db: Connection): () => boolean {
  const command = db.prepare("INSERT INTO search_fts (search_fts, rank) VALUES ('merge', ?)")
  const totalChanges = db.prepare<[], number>('SELECT total_changes()').pluck()
  // The minus has every part of the index take part, also one that is large enough already.
  let pages = -PAGES_A_TURN

  return () => {
    const before = totalChanges.get() ?? 0
    command.run(pages)
    const isFirst = pages < 0
    pages = PAGES_A_TURN
    return isFirst || (totalChanges.get() ?? 0) - before > 1
  }
}

/**
 * A deletion only adds a note to the full-text index that a row is gone. Merging the whole index
 * follows these notes, and leaves no word that stood only in deleted text. The module's own
 * "secure-delete" makes an edit ten times slower, and still leaves a word behind now and then.
 */
export async function mergeFullText(db: Connection): Promise<void> {
  const merge = createMerge(db)
  while (await inTurn(merge));
}

/** The same without a pause, for at most about so long. */
export function mergeBriefly(db: Connection, maxMs: number): void {
  const merge = createMerge(db)
  const deadline = performance.now() + maxMs
  while (merge() && performance.now() < deadline);
}
