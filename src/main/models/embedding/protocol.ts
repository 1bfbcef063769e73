import type { ErrorReply } from '../../workers/replies.ts'

export type EmbeddingJob = { kind: 'embed'; jobId: string; text: string }
export type EmbeddingResult = { kind: 'embedded'; jobId: string; vector: Float32Array }

/** The worker gets "init" first and only once. */
export type EmbeddingRequest = { kind: 'init'; root: string } | EmbeddingJob
export type EmbeddingReply = EmbeddingResult | ErrorReply
