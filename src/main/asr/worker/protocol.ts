// What the hosts and their workers say to each other. A worker gets "init" first and only once,
// then one job at a time, and ends each job with one reply that carries the job's id.

import type { Meeting } from '@kelo/shared-types'
import type { ErrorReply, ProgressReply } from '../../workers/replies.ts'
import type {
  DiarizationResult,
  DiarModelPaths,
  DiarSegment,
  ModelPaths,
  NewMeetingRequest,
  TranscribedAudio,
  WordTs,
} from '../records.ts'

export type AsrJob =
  | { kind: 'transcribe'; jobId: string; wavPath: string; req: NewMeetingRequest; nowMs?: number }
  | { kind: 'transcribeExisting'; jobId: string; wavPath: string }
  | {
      kind: 'assign'
      jobId: string
      wavPath: string
      diarSegments: DiarSegment[]
      ceiling: number | null
    }

export type AsrResult =
  | { kind: 'transcribed'; jobId: string; meeting: Meeting; words?: WordTs[] | undefined }
  | {
      kind: 'transcribedExisting'
      jobId: string
      result: TranscribedAudio
      words?: WordTs[] | undefined
    }
  | { kind: 'assigned'; jobId: string; result: DiarizationResult }

export type WorkerIn = ({ kind: 'init' } & ModelPaths) | AsrJob
export type WorkerOut = AsrResult | ProgressReply | ErrorReply

export type DiarJob = { kind: 'diarize'; jobId: string; wavPath: string }
export type DiarResult = { kind: 'diarized'; jobId: string; segments: DiarSegment[] }

export type DiarWorkerIn = ({ kind: 'init' } & DiarModelPaths) | DiarJob
export type DiarWorkerOut = DiarResult | ProgressReply | ErrorReply
