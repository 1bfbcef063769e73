import { errorCode } from '../../../shared/errors.ts'
import { DAY_MS } from '../../../shared/time.ts'
import type { WorkerProcess, Workers } from '../../shell/shell.ts'
import type { MeetingStoreDb } from '../meetingStoreDb.ts'
import { mergeBriefly } from './mergeFullText.ts'

const CHECK_INTERVAL_MS = 3000
const FIRST_RETRY_MS = 60_000
/** The windows have closed by then, and a quit is not to be held up. */
const QUIT_BUDGET_MS = 500

/**
 * Each erasure reads the whole archive, which is too much for every pause in somebody's typing. So
 * edits wait for some seconds if the last one took one, and for ten minutes if it took eleven.
 */
function editsWaitAfter(erasureMs: number): number {
  return Math.min(5 * (erasureMs / 1000) ** 2, 600) * 1000
}

interface EraserDeps {
  store: Pick<MeetingStoreDb, 'dueErasure' | 'rawDb'>
  workers: Workers
}

/** Has deleted text erased from the archive's file a few seconds later, by a process of its own. */
export function startEraser({ store, workers }: EraserDeps) {
  let timer: NodeJS.Timeout | undefined
  let worker: WorkerProcess | undefined
  let lastRun = 0
  let editsWaitMs = 0
  let retryMs = FIRST_RETRY_MS
  let isStopped = false

  function arm(gapMs: number) {
    if (!isStopped) timer = setTimeout(check, gapMs).unref()
  }

  function onEnded(code: number | null) {
    editsWaitMs = editsWaitAfter(performance.now() - lastRun)
    if (code === 0) {
      retryMs = FIRST_RETRY_MS
      return arm(CHECK_INTERVAL_MS)
    }
    arm(retryMs)
    // A damaged archive fails every time, and only after all of it has been read.
    retryMs = Math.min(2 * retryMs, DAY_MS)
  }

  function check() {
    const due = store.dueErasure()
    const canWait = due === 'edit' && performance.now() - lastRun < editsWaitMs
    if (!due || canWait) return arm(CHECK_INTERVAL_MS)

    lastRun = performance.now()
    worker = workers.start('erasureWorker')
    worker.onExit(onEnded)
    worker.post(store.rawDb().name)
  }

  /** What is still due waits for the next start. */
  function stop(): void {
    isStopped = true
    clearTimeout(timer)
    worker?.kill()
  }

  arm(CHECK_INTERVAL_MS)
  return {
    stop,

    /** For someone who deletes and quits. A large archive leaves some words to the next start. */
    stopAtQuit(): void {
      stop()
      try {
        if (!store.dueErasure()) return
        const db = store.rawDb()
        // The worker may hold its lock for a moment longer.
        db.pragma(`busy_timeout = ${QUIT_BUDGET_MS}`)
        mergeBriefly(db, QUIT_BUDGET_MS)
        db.pragma('wal_checkpoint(TRUNCATE)')
      } catch (error) {
        console.error(`Kelo: deleted text is not erased yet (${errorCode(error)})`)
      }
    },
  }
}
