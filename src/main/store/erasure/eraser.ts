import fs from 'node:fs'
import { errorCode, errorName } from '../../../shared/errors.ts'
import { DAY_MS, MINUTE_MS } from '../../../shared/time.ts'
import type { Connection } from '../database/sqlite.ts'
import { eraseDeleted } from './eraseDeleted.ts'

const CHECK_INTERVAL_MS = 3000
/** Leaves the main process to everybody else for most of the time. */
const REST_MS = 20
const RETRY_MS = 10 * MINUTE_MS
/** How long a quit may take, whose windows have closed by then, or another program the file. */
const BUDGET_MS = 500

/**
 * Has deleted text erased from the archive's file a few seconds later. What an edit has replaced
 * goes along with that, or else within a day.
 */
export function startEraser(db: Connection) {
  const getErasedAt = db.prepare("SELECT value FROM meta WHERE key = 'erased_at'").pluck()
  let timer: NodeJS.Timeout
  let erasure: Generator | undefined
  const patienceMs = db.pragma('busy_timeout', { simple: true })

  const arm = (gapMs: number) => {
    timer = setTimeout(advance, gapMs).unref()
  }

  /** Tells whether it went well. An edit waits longer for another program that uses the file. */
  function attempt(work: () => void): boolean {
    db.pragma(`busy_timeout = ${BUDGET_MS}`)
    try {
      work()
      return true
    } catch (error) {
      console.error(
        `Kelo: deleted text is not erased yet (${errorCode(error) ?? errorName(error)})`,
      )
      return false
    } finally {
      db.pragma(`busy_timeout = ${patienceMs}`)
    }
  }

  function advance(): void {
    const hasFailed = !attempt(() => {
      const isDue = Date.now() - Number(getErasedAt.get() ?? 0) > DAY_MS
      if (isDue) erasure ??= eraseDeleted(db)
      if (erasure?.next().done) erasure = undefined
    })
    if (hasFailed) erasure = undefined
    arm(hasFailed ? RETRY_MS : erasure ? REST_MS : CHECK_INTERVAL_MS)
  }

  /** What is still due waits for the next start. */
  const stop = () => clearTimeout(timer)

  arm(CHECK_INTERVAL_MS)
  return {
    stop,

    /** For someone who deletes and quits. A large archive leaves some words to the next start. */
    stopAtQuit(): void {
      stop()
      attempt(() => {
        const hasChanged = fs.statSync(`${db.name}-wal`).size > 0
        if (!hasChanged) return
        const deadline = performance.now() + BUDGET_MS
        for (const _ of eraseDeleted(db)) if (performance.now() > deadline) break
        db.pragma('wal_checkpoint(TRUNCATE)')
      })
    },
  }
}
