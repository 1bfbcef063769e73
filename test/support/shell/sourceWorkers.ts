import path from 'node:path'
import { createNodeWorkers } from '../../../src/main/shell/browser/workers.ts'
import type { WorkerProcess, Workers } from '../../../src/main/shell/shell.ts'

const ENTRIES = path.join(import.meta.dirname, '../../../src/main/asr/worker')

export interface StartedWorker extends WorkerProcess {
  entry: string
  exited: Promise<unknown>
}

/**
 * The real speech workers, run from their sources without a build. To a host, `kill` on one of
 * `started` looks like a crash.
 */
export function createSourceWorkers(): Workers & { started: StartedWorker[] } {
  const workers = createNodeWorkers((entry) => path.join(ENTRIES, `${entry}.ts`))
  const started: StartedWorker[] = []
  return {
    started,
    start(entry) {
      const worker = workers.start(entry)
      started.push({ ...worker, entry, exited: new Promise((resolve) => worker.onExit(resolve)) })
      return worker
    },
  }
}
