import { errorMessage } from '../../shared/errors.ts'

export interface ProgressReply {
  kind: 'progress'
  jobId: string
  progress: number
}

export interface ErrorReply {
  kind: 'error'
  /** Empty when the worker itself failed, and not one of its jobs. */
  jobId: string
  message: string
}

export function errorReply(request: { kind: string; jobId?: string }, error: unknown): ErrorReply {
  const { jobId = '' } = request
  return { kind: 'error', jobId, message: errorMessage(error) }
}
