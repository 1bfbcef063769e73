import type { WorkerProcess, Workers } from '../shell/shell.ts'
import type { ErrorReply, ProgressReply } from './replies.ts'

const IDLE_TEARDOWN_MS = 600_000

/** What a host of one kind of worker is made with, besides its models. */
export interface WorkerHostDeps {
  workers: Workers
  /** The worker itself failed, and not one of its jobs. */
  onWorkerFailed?: (() => void) | undefined
}

interface JobQueueOptions extends Pick<WorkerHostDeps, 'onWorkerFailed'> {
  startWorker: () => WorkerProcess
  /** The first message of every worker. */
  init: unknown
  internalIdPrefix: string
  cancelError: () => Error
  crashMessage: string
}

interface JobRequest<Message> {
  message: Message
  /** Lets the job be cancelled by its meeting. */
  meetingId?: string
  onProgress?: (fraction: number) => void
}

interface Job<Message, Result> extends JobRequest<Message> {
  resolve: (result: Result) => void
  reject: (error: unknown) => void
}

type Reply = { kind: string; jobId: string }

const isProgress = (reply: Reply): reply is ProgressReply => reply.kind === 'progress'
const isError = (reply: Reply): reply is ErrorReply => reply.kind === 'error'

/**
 * Feeds one worker process one job at a time. The worker starts with the first job and is stopped
 * after ten idle minutes. Its native calls cannot be interrupted, so a running job is cancelled by
 * killing the process; the jobs that were waiting go to a fresh one.
 */
export class JobQueue<Message extends { jobId: string }, Result extends Reply> {
  readonly #options: JobQueueOptions
  readonly #waiting: Job<Message, Result>[] = []
  #active: Job<Message, Result> | undefined
  #worker: WorkerProcess | undefined
  #idleTimer: NodeJS.Timeout | undefined
  #internalIds = 0

  constructor(options: JobQueueOptions) {
    this.#options = options
  }

  /** An id for a job whose caller gave none. Callers' ids are UUIDs, so the two never meet. */
  nextId(): string {
    this.#internalIds += 1
    return `${this.#options.internalIdPrefix}${this.#internalIds}`
  }

  enqueue(request: JobRequest<Message>): Promise<Result> {
    return new Promise((resolve, reject) => {
      this.#waiting.push({ ...request, resolve, reject })
      this.#pump()
    })
  }

  /** Cancels the first job that matches, if there is one, and no other. */
  cancel(matches: (job: JobRequest<Message>) => boolean): void {
    if (this.#active && matches(this.#active)) {
      this.#killWorker()
      this.#failActive(this.#options.cancelError())
      return
    }
    const index = this.#waiting.findIndex(matches)
    if (index >= 0) this.#waiting.splice(index, 1)[0]?.reject(this.#options.cancelError())
  }

  /** Cancels everything and kills the worker. A later job starts a new one. */
  dispose(): void {
    this.#failAll(this.#options.cancelError())
  }

  #pump(): void {
    if (this.#active) return
    this.#active = this.#waiting.shift()
    if (!this.#active) return

    clearTimeout(this.#idleTimer)
    try {
      this.#ensureWorker().post(this.#active.message)
    } catch (error) {
      this.#failAll(error)
    }
  }

  #ensureWorker(): WorkerProcess {
    if (this.#worker) return this.#worker

    const worker = this.#options.startWorker()
    this.#worker = worker
    // What a killed worker still sends, and its exit, must not pass for events of its successor.
    worker.onMessage((reply) => {
      // The other end of this line is our own worker, which speaks the protocol.
      if (this.#worker === worker) this.#onReply(reply as Result)
    })
    worker.onExit(() => {
      if (this.#worker !== worker) return
      this.#worker = undefined
      this.#options.onWorkerFailed?.()
      this.#failActive(new Error(this.#options.crashMessage))
    })
    worker.post(this.#options.init)
    return worker
  }

  #onReply(reply: Result | ProgressReply | ErrorReply): void {
    const job = this.#active
    if (isError(reply) && reply.jobId === '') {
      this.#options.onWorkerFailed?.()
      this.#failAll(new Error(reply.message))
    } else if (job?.message.jobId !== reply.jobId) return
    else if (isProgress(reply)) job.onProgress?.(reply.progress)
    else this.#finish(job, reply)
  }

  #finish(job: Job<Message, Result>, reply: Result | ErrorReply): void {
    if (isError(reply)) job.reject(new Error(reply.message))
    else job.resolve(reply)

    this.#active = undefined
    this.#idleTimer = setTimeout(() => this.#killWorker(), IDLE_TEARDOWN_MS).unref()
    this.#pump()
  }

  #failActive(error: Error): void {
    this.#active?.reject(error)
    this.#active = undefined
    this.#pump()
  }

  #failAll(error: unknown): void {
    this.#killWorker()
    for (const job of [this.#active, ...this.#waiting.splice(0)]) job?.reject(error)
    this.#active = undefined
  }

  #killWorker(): void {
    const worker = this.#worker
    this.#worker = undefined
    clearTimeout(this.#idleTimer)
    worker?.kill()
  }
}
