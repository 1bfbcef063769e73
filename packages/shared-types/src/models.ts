export const MODEL_STATES = ['absent', 'downloading', 'ready', 'error'] as const
export type ModelState = (typeof MODEL_STATES)[number]

/** How far one phase of the model download has come. */
export interface ModelPhaseStatus {
  state: ModelState
  /** Whole percent; 100 only when ready. */
  progress: number
  /** The failure, in words ready to show. */
  message?: string
}

/** The speech and diarization models, which recording and import wait for. */
export interface ModelStatus extends ModelPhaseStatus {
  /** The running download completes an existing install. */
  updating?: boolean
  /** Absent because files of the install were damaged or removed, so it has to be offered anew. */
  lost?: boolean
  /** The model behind search by meaning, which nothing waits for. */
  embedding?: ModelPhaseStatus
}

/** The only detail of a failed download that reaches usage statistics. */
export const MODEL_DOWNLOAD_FAILURE_REASONS = ['network', 'disk', 'checksum', 'other'] as const
export type ModelDownloadFailureReason = (typeof MODEL_DOWNLOAD_FAILURE_REASONS)[number]

/** The length of a sentence embedding, and so the width of the vector index. */
export const EMBEDDING_DIM = 384
