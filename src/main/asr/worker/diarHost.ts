import { WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import { JobQueue, type WorkerHostDeps } from '../../workers/jobQueue.ts'
import type { DiarModelPaths, DiarSegment } from '../records.ts'
import type { DiarJob, DiarResult, DiarWorkerIn } from './protocol.ts'

/** The job was cancelled or its host disposed. A crash of the worker is an ordinary error. */
export class DiarWorkerCancelledError extends Error {
  override name = 'DiarWorkerCancelledError'

  constructor() {
    super(WORKER_CANCELLED_MSG)
  }
}

/** The main process's handle on the diarization worker. */
export class DiarWorkerHost {
  readonly #jobs: JobQueue<DiarJob, DiarResult>

  constructor({ workers, diarDir, numThreads, onWorkerFailed }: DiarModelPaths & WorkerHostDeps) {
    this.#jobs = new JobQueue({
      startWorker: () => workers.start('diarWorker'),
      init: { kind: 'init', diarDir, numThreads } satisfies DiarWorkerIn,
      internalIdPrefix: 'internal-diar-',
      cancelError: () => new DiarWorkerCancelledError(),
      crashMessage: 'Kelo: diarization worker exited unexpectedly',
      onWorkerFailed,
    })
  }

  /** The raw speaker turns of a 16 kHz WAV. */
  async diarize(
    wavPath: string,
    { jobId = this.#jobs.nextId(), meetingId }: { jobId?: string; meetingId?: string } = {},
    onProgress?: (fraction: number) => void,
  ): Promise<DiarSegment[]> {
    const message: DiarJob = { kind: 'diarize', jobId, wavPath }
    const reply = await this.#jobs.enqueue({ message, meetingId, onProgress })
    return reply.segments
  }

  /** Cancels one job, named by its own id or by its meeting's. */
  cancel(id: string): void {
    this.#jobs.cancel((job) => job.message.jobId === id || job.meetingId === id)
  }

  dispose(): void {
    this.#jobs.dispose()
  }
}
