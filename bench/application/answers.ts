// How long the main process takes to answer, whatever else it has to do.

import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import Database from 'better-sqlite3'
import type { RunningKelo } from '../../test/e2e/support/kelo.ts'
import { elapsedMs } from '../harness.ts'
import { PATIENCE_MS } from './application.ts'

const ASK_EVERY_MS = 10

/**
 * Asks at a steady rate without waiting for answers, so that a long stall counts as many slow
 * ones. The questions go past the page, whose own stalls are not the main process's.
 */
export async function answerTimes({ host }: RunningKelo, during: () => Promise<unknown>) {
  const times: Promise<number>[] = []
  const timer = setInterval(() => times.push(elapsedMs(host.program)), ASK_EVERY_MS)
  await during().finally(() => clearInterval(timer))
  return Promise.all(times)
}

/** Counts rows such as "meetings WHERE project = 'A'" in the index of a running Kelo. */
function countRows(userData: string, rows: string): number {
  const db = new Database(path.join(userData, 'index.db'), { readonly: true })
  try {
    return db.prepare<[], number>(`SELECT count(*) FROM ${rows}`).pluck().get() ?? 0
  } finally {
    db.close()
  }
}

export const embeddedSegments = (userData: string) =>
  countRows(userData, 'search_rows WHERE has_vector')

export const isErasureDue = (userData: string) =>
  countRows(userData, "meta WHERE key = 'erased_at' AND value <> '0'") === 0

export async function until(condition: () => boolean): Promise<void> {
  const deadline = Date.now() + PATIENCE_MS
  while (!condition()) {
    if (Date.now() > deadline) throw new Error(`Waited in vain for ${condition}`)
    await sleep(100)
  }
}
