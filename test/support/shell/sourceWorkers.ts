import path from 'node:path'
import { createNodeWorkers } from '../../../src/main/shell/browser/workers.ts'
import type { WorkerProcess, Workers } from '../../../src/main/shell/shell.ts'

const MAIN = path.join(import.meta.dirname, '../../../src/main')
const FOLDERS = {
  asrWorker: 'asr/worker',
  diarWorker: 'asr/worker',
  embeddingWorker: 'models/embedding',
}

export interface StartedWorker extends WorkerProcess {
  entry: string
  exited: Promise<unknown>
}

/**
 * The real workers, run from their sources without a build. To a host, `kill` on one of
 * `started` looks like a crash.
 */
export function createSourceWorkers(): Workers & { started: StartedWorker[] } {
  const workers = createNodeWorkers((entry) => path.join(MAIN, FOLDERS[entry], `${entry}.ts`))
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
