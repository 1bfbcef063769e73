import type { DiarWorkerIn, WorkerIn } from '../../../src/main/asr/worker/protocol.ts'
import type { WorkerEntry, WorkerProcess } from '../../../src/main/shell/shell.ts'
import { createSourceWorkers } from '../shell/sourceWorkers.ts'

type Message = WorkerIn | DiarWorkerIn

/** The real workers, with a record of what they are sent and a way to keep them from answering. */
export function createWatchedWorkers() {
  const real = createSourceWorkers()
  const sent: Message[] = []
  const held = new Map<WorkerEntry, (() => void)[]>()

  return {
    started: real.started,

    start(entry: WorkerEntry): WorkerProcess {
      const worker = real.start(entry)
      return {
        ...worker,
        post(message: Message) {
          sent.push(message)
          const waiting = held.get(entry)
          if (waiting) waiting.push(() => worker.post(message))
          else worker.post(message)
        },
      }
    },

    sent: (kind: Message['kind']) => sent.filter((message) => message.kind === kind),

    /** Jobs of this worker stay in flight until the returned function is called. */
    hold(entry: WorkerEntry): () => void {
      const waiting: (() => void)[] = []
      held.set(entry, waiting)
      return () => {
        held.delete(entry)
        for (const deliver of waiting) deliver()
      }
    },

    crash(entry: WorkerEntry): void {
      real.started.findLast((worker) => worker.entry === entry)?.kill()
    },
  }
}
