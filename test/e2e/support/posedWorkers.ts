import type { WorkerEntry, WorkerProcess, Workers } from '../../../src/main/shell/shell.ts'

/** The real workers, whose jobs a test can keep in flight for as long as it needs. */
export function createPosedWorkers(real: Workers) {
  const latest = new Map<WorkerEntry, WorkerProcess>()
  const held = new Map<WorkerEntry, (() => void)[]>()

  const workers: Workers = {
    start(entry) {
      const worker = real.start(entry)
      latest.set(entry, worker)
      return {
        ...worker,
        post(message) {
          const waiting = held.get(entry)
          if (waiting) waiting.push(() => worker.post(message))
          else worker.post(message)
        },
      }
    },
  }

  const controls = {
    /** From now on, what is sent to the worker waits. */
    holdWorker: (entry: WorkerEntry) => void held.set(entry, []),
    heldMessages: (entry: WorkerEntry) => held.get(entry)?.length ?? 0,
    releaseWorker(entry: WorkerEntry): void {
      for (const deliver of held.get(entry) ?? []) deliver()
      held.delete(entry)
    },
    /** Kills the worker behind the application's back, and ends a hold. */
    crashWorker(entry: WorkerEntry): void {
      held.delete(entry)
      latest.get(entry)?.kill()
    },
  }

  return { workers, controls }
}
