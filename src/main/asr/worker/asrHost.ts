import { type Meeting, WORKER_CANCELLED_MSG } from '@kelo/shared-types'
import { learnStems } from '../../store/search/text/tokenize.ts'
import { JobQueue, type WorkerHostDeps } from '../../workers/jobQueue.ts'
import type {
  DiarizationResult,
  DiarSegment,
  ModelPaths,
  NewMeetingRequest,
  TranscribedAudio,
  WordTs,
} from '../records.ts'
import { type Corrections, loadCorrections } from '../speakers/corrections.ts'
import { assignSpeakers, withSpeakers } from '../speakers/segments.ts'
import { createWordCache } from '../speakers/wordCache.ts'
import type { AsrJob, AsrResult, WorkerIn } from './protocol.ts'

export const WORKER_STOPPED_MSG = 'Kelo: the transcription worker stopped unexpectedly'

/** The job was cancelled or its host disposed. A crash of the worker is an ordinary error. */
export class WorkerCancelledError extends Error {
  override name = 'WorkerCancelledError'

  constructor() {
    super(WORKER_CANCELLED_MSG)
  }
}

const unexpectedReply = (kind: AsrJob['kind']) => new Error(`asrHost: unexpected reply to ${kind}`)

/** The main process's handle on the speech-recognition worker. */
export class AsrWorkerHost {
  readonly #jobs: JobQueue<AsrJob, AsrResult>
  readonly #words = createWordCache()
  readonly #correctionCsv: string
  #corrections: Corrections | undefined

  constructor({ workers, asrDir, correctionCsv, onWorkerFailed }: ModelPaths & WorkerHostDeps) {
    this.#correctionCsv = correctionCsv
    this.#jobs = new JobQueue({
      startWorker: () => workers.start('asrWorker'),
      init: { kind: 'init', asrDir, correctionCsv } satisfies WorkerIn,
      internalIdPrefix: 'internal-',
      cancelError: () => new WorkerCancelledError(),
      crashMessage: WORKER_STOPPED_MSG,
      onWorkerFailed,
    })
  }

  /** A new single-speaker meeting. `nowMs` is its start, from which all its date fields follow. */
  async transcribe(
    wavPath: string,
    req: NewMeetingRequest,
    nowMs?: number,
    jobId = this.#jobs.nextId(),
  ): Promise<Meeting> {
    const message: AsrJob = { kind: 'transcribe', jobId, wavPath, req, nowMs }
    const reply = await this.#jobs.enqueue({ message })
    if (reply.kind !== 'transcribed') throw unexpectedReply(message.kind)
    await this.#takeIn(reply.meeting.id, reply.meeting, reply.words)
    return reply.meeting
  }

  async transcribeExisting(
    wavPath: string,
    meetingId: string,
    jobId = this.#jobs.nextId(),
  ): Promise<TranscribedAudio> {
    const message: AsrJob = { kind: 'transcribeExisting', jobId, wavPath }
    const reply = await this.#jobs.enqueue({ message })
    if (reply.kind !== 'transcribedExisting') throw unexpectedReply(message.kind)
    await this.#takeIn(meetingId, reply.result, reply.words)
    return reply.result
  }

  /** Readies what follows a transcription: the split by speakers, and the search for its words. */
  async #takeIn(meetingId: string, { segments }: Pick<Meeting, 'segments'>, words?: WordTs[]) {
    this.#words.store(meetingId, words)
    for (const { text } of segments) await learnStems(text)
  }

  /**
   * Joins speaker turns to a meeting's words, keeping at most `ceiling` speakers if given. The words
   * of a new transcript are at hand, so that it need not wait for the next recognition to end.
   */
  async assign(
    meetingId: string,
    wavPath: string,
    diarSegments: DiarSegment[],
    ceiling: number | null = null,
  ): Promise<DiarizationResult> {
    const words = this.#words.take(meetingId)
    if (words) {
      this.#corrections ??= loadCorrections(this.#correctionCsv)
      return withSpeakers(assignSpeakers(words, diarSegments, this.#corrections, ceiling))
    }

    const jobId = this.#jobs.nextId()
    const message: AsrJob = { kind: 'assign', jobId, wavPath, diarSegments, ceiling }
    const reply = await this.#jobs.enqueue({ message, meetingId })
    if (reply.kind !== 'assigned') throw unexpectedReply(message.kind)
    return reply.result
  }

  /** Cancels a meeting's `assign`. A transcription of the same meeting goes on. */
  cancel(meetingId: string): void {
    this.#jobs.cancel((job) => job.meetingId === meetingId)
  }

  cancelJobId(jobId: string): void {
    this.#jobs.cancel((job) => job.message.jobId === jobId)
  }

  dispose(): void {
    this.#jobs.dispose()
  }
}
