import { errorCode, errorName } from '../../../shared/errors.ts'
import { DAY_MS, MINUTE_MS } from '../../../shared/time.ts'
import type { Connection } from '../database/sqlite.ts'
import { eraseDeleted } from './eraseDeleted.ts'

const CHECK_INTERVAL_MS = 3000
/** Leaves the main process to everybody else for most of the time. */
const REST_MS = 20
const RETRY_MS = 10 * MINUTE_MS
/** The windows have closed by then, and a quit is not to be held up. */
const QUIT_BUDGET_MS = 500

function logFailure(error: unknown): void {
  console.error(`Kelo: deleted text is not erased yet (${errorCode(error) ?? errorName(error)})`)
}

/**
 * Has deleted text erased from the archive's file a few seconds later. What an edit has replaced
 * goes along with that, or else within a day.
 */
export function startEraser(db: Connection) {
  const getErasedAt = db.prepare("SELECT value FROM meta WHERE key = 'erased_at'").pluck()
  let timer: NodeJS.Timeout
  let erasure: Generator | undefined

  const arm = (gapMs: number) => {
    timer = setTimeout(advance, gapMs).unref()
  }

  function advance(): void {
    try {
      const isDue = Date.now() - Number(getErasedAt.get() ?? 0) > DAY_MS
      if (isDue) erasure ??= eraseDeleted(db)
      if (erasure?.next().done) erasure = undefined
      arm(erasure ? REST_MS : CHECK_INTERVAL_MS)
    } catch (error) {
      logFailure(error)
      erasure = undefined
      arm(RETRY_MS)
    }
  }

  /** What is still due waits for the next start. */
  const stop = () => clearTimeout(timer)

  arm(CHECK_INTERVAL_MS)
  return {
    stop,

    /** For someone who deletes and quits. A large archive leaves some words to the next start. */
    stopAtQuit(): void {
      stop()
      try {
        db.pragma(`busy_timeout = ${QUIT_BUDGET_MS}`)
        const deadline = performance.now() + QUIT_BUDGET_MS
        for (const _ of eraseDeleted(db)) if (performance.now() > deadline) break
        db.pragma('wal_checkpoint(TRUNCATE)')
      } catch (error) {
        logFailure(error)
      }
    },
  }
}
