import type { Connection } from '../database/sqlite.ts'
import type { Scope } from '../search/searchReads.ts'
import type { PendingVecRow } from './pendingRow.ts'
import { createVectorRows, type VectorHit } from './vectorRows.ts'

/** A cosine similarity of about 0.09: an unrelated segment lies at √2 and never passes. */
const VEC_MAX_DISTANCE = 1.35

/** Turns a text into a unit vector of `EMBEDDING_DIM` values, or rejects without its model. */
export interface TextEmbedder {
  embedQuery(text: string): Promise<Float32Array>
  embedPassage(text: string): Promise<Float32Array>
}

/** A failure to embed is logged and costs only the agent's search by meaning. */
export interface VectorIndex {
  pendingVectorCount(): number
  /** Embeds up to `limit` segments that have no vector, and resolves to how many it handled. */
  indexPendingVectors(limit: number): Promise<number>
  /** The segments in the scope, the nearest to the question first. */
  vectorLeg(question: string, scope: Scope): Promise<VectorHit[]>
}

/** For a store without sqlite-vec or without an embedder. */
export const NO_VECTOR_INDEX: VectorIndex = {
  pendingVectorCount: () => 0,
  indexPendingVectors: async () => 0,
  vectorLeg: async () => [],
}

function logUnavailable(error: unknown): undefined {
  console.warn('Kelo: vector search leg unavailable, using lexical legs only', error)
}

export function createVectorIndex(db: Connection, embedder: TextEmbedder): VectorIndex {
  const rows = createVectorRows(db)
  let asked:
    | { question: string; projects: Set<string>; vector: Promise<Float32Array | undefined> }
    | undefined

  /** After a failure the segment is still pending, so a later batch takes it up again. */
  async function indexSegment(row: PendingVecRow): Promise<boolean> {
    let vector: Float32Array
    try {
      vector = await embedder.embedPassage(row.text)
    } catch (error) {
      console.error('Kelo: segment embedding failed, vector index left pending', error)
      return false
    }
    try {
      rows.writeIfUnchanged(row, vector)
      return true
    } catch (error) {
      console.error('Kelo: search_vec insert failed', error)
      return false
    }
  }

  /**
   * One question is asked of every project in turn, and embedded once, also if that fails. Who asks
   * a project again asks anew.
   */
  function vectorOf(question: string, project: string): Promise<Float32Array | undefined> {
    if (asked?.question !== question || asked.projects.has(project)) {
      const vector = embedder.embedQuery(question).catch(logUnavailable)
      asked = { question, projects: new Set(), vector }
    }
    asked.projects.add(project)
    return asked.vector
  }

  return {
    pendingVectorCount: rows.countPending,

    async indexPendingVectors(limit) {
      let handled = 0
      for (const row of rows.pending(limit)) {
        if (!(await indexSegment(row))) break
        handled += 1
      }
      return handled
    },

    async vectorLeg(question, scope) {
      const vector = await vectorOf(question, scope.project)
      try {
        const hits = vector ? rows.nearest(vector, scope) : []
        return hits.filter((hit) => hit.distance <= VEC_MAX_DISTANCE)
      } catch (error) {
        logUnavailable(error)
        return []
      }
    },
  }
}
