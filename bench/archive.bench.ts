/*
 * Times the meeting store's reads and writes on a library of 200 meetings and on one of 2000, and
 * reports the large one's timings against a baseline. That is either the same operation on the
 * small library, which shows how the cost grows, or a bare FTS5 query on the large one, which
 * shows what the store adds. Each library is built in a scratch folder, measured and removed
 * before the next.
 */
import { EMBEDDING_DIM } from '@kelo/shared-types'
import { scratchFolder } from '../scripts/lib/commands.ts'
import { type MeetingStoreDb, openMeetingStoreDb } from '../src/main/store/meetingStoreDb.ts'
import { ftsString } from '../src/main/store/search/request.ts'
import { stemToken } from '../src/main/store/search/text/tokenize.ts'
import { type Measurement, medianMs } from './harness.ts'
import { COMMON_WORD, fillLibrary, libraryMeeting, MAIN_PROJECT } from './library.ts'

const SMALL = 200
const LARGE = 2000
/** For work that should cost the same at both sizes. */
const ABOUT_THE_SAME = 1.5
/**
 * Ten times the meetings may cost up to 12 times as much: from 2 ms in the small library to 24 ms
 * in the large one.
 */
const IN_PROPORTION = (LARGE / SMALL) * 1.2

type Timings = Awaited<ReturnType<typeof measureLibrary>>

/**
 * Has length 1 at any width, since each of n components is 1/√n: with four of them, 4 × 0.5² = 1.
 */
const fixedVector = async () => new Float32Array(EMBEDDING_DIM).fill(EMBEDDING_DIM ** -0.5)

/** For calls too short to time one by one. */
async function perCallMs(run: () => unknown, calls = 200): Promise<number> {
  const total = await medianMs(() => Array.from({ length: calls }, run))
  return total / calls
}

/** Without an embedder, so that the agent's retrieval is the lexical one. */
async function measureReads(store: MeetingStoreDb) {
  const request = { query: COMMON_WORD, project: MAIN_PROJECT }
  // An FTS5 expression: the quoted stem, as a prefix, in the column text_stem only. It gives the
  // agent's retrieval a baseline that searches stems too.
  const agentExpression = `text_stem : ${ftsString(stemToken(COMMON_WORD))}*`
  const rawFts = store
    .rawDb()
    .prepare('SELECT rowid, text FROM search_fts WHERE search_fts MATCH ? ORDER BY rank LIMIT 100')
  return {
    search: await medianMs(() => store.search(request)),
    rawSearch: await medianMs(() => rawFts.all(ftsString(COMMON_WORD))),
    agent: await medianMs(() => store.searchForAgent(request)),
    pinned: await medianMs(() => store.searchForAgent({ ...request, meetingId: 'm100' })),
    rawAgent: await medianMs(() => rawFts.all(agentExpression)),
    list: await medianMs(() => store.list(), 3),
    get: await perCallMs(() => store.get('m100')),
  }
}

async function measureWrites(store: MeetingStoreDb) {
  const { id, segments } = libraryMeeting(100)
  const save = await medianMs(() => store.saveTranscript(id, segments), 15)
  // Must run before the UPDATE below. With no row pending, the && would skip the indexing and only
  // the count would be timed.
  const busyTick = await medianMs(() => store.pendingVectorCount() && store.indexPendingVectors(64))
  // Real vectors for the whole library would fill a gigabyte. An idle tick reads only these marks.
  store.rawDb().exec('UPDATE search_rows SET has_vector = 1')
  return { save, busyTick, idleTick: await perCallMs(store.pendingVectorCount) }
}

async function measureLibrary(meetingCount: number) {
  using scratch = scratchFolder('kelo-bench-')
  const dbDir = scratch.path
  // Two stores share the folder: this one has no embedder, which keeps the agent's retrieval
  // lexical, while the other can index vectors.
  const lexical = openMeetingStoreDb({ dbDir })
  const embedder = { embedQuery: fixedVector, embedPassage: fixedVector }
  const embedding = openMeetingStoreDb({ dbDir, embedder })
  try {
    fillLibrary(lexical, meetingCount)
    // Reads are measured first, before the writes store vectors and mark all rows as embedded.
    return { ...(await measureReads(lexical)), ...(await measureWrites(embedding)) }
  } finally {
    // Both databases are closed before the scratch folder is disposed of, which happens on leaving
    // the function.
    lexical.close()
    embedding.close()
  }
}

export default async function archive(): Promise<Measurement[]> {
  const small = await measureLibrary(SMALL)
  const large = await measureLibrary(LARGE)

  function atLarge(name: string, key: keyof Timings) {
    const against = (baseline: string, value: number, expectedAtMost: number): Measurement => ({
      name: `${name}, ${LARGE} meetings`,
      unit: 'ms',
      value: large[key],
      baseline: { name: baseline, value },
      expectedAtMost,
    })
    return { against, growth: (limit: number) => against(`${SMALL} meetings`, small[key], limit) }
  }

  const search = atLarge('Search for a common word', 'search')
  const agent = atLarge("The agent's lexical retrieval", 'agent')
  return [
    search.against('raw FTS5 query', large.rawSearch, 2),
    agent.against('raw FTS5 query', large.rawAgent, 3),
    atLarge('The same in one meeting', 'pinned').against('raw FTS5 query', large.rawAgent, 3),
    search.growth(IN_PROPORTION),
    agent.growth(IN_PROPORTION),
    atLarge('List every meeting', 'list').growth(IN_PROPORTION),
    atLarge('Read one meeting', 'get').growth(ABOUT_THE_SAME),
    atLarge('Save one transcript', 'save').growth(ABOUT_THE_SAME),
    atLarge('Idle indexer tick', 'idleTick').growth(ABOUT_THE_SAME),
    atLarge('Busy indexer tick without the model', 'busyTick').growth(IN_PROPORTION),
  ]
}
