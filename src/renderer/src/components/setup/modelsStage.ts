/*
 * Turns the status of the models into one description and what to show beside it. The speech
 * models are judged first: the search model matters only once they are neither absent, failed nor
 * downloading.
 */
import type { ModelStatus } from '@kelo/shared-types'

type Description = 'desc' | 'error' | 'searchDownloading' | 'searchLater' | 'allReady'

type ModelsStage = { description: Description } & (
  | { shows: 'download' | 'retry' | 'searchDownload' | 'ready' }
  | { shows: 'progress'; percent: number }
)

/** Recording works once the speech models are there, so the search model is never a wait. */
export function modelsStage({ state, progress, embedding }: ModelStatus): ModelsStage {
  if (state === 'absent') return { description: 'desc', shows: 'download' }
  if (state === 'error') return { description: 'error', shows: 'retry' }
  if (state === 'downloading') {
    return { description: 'desc', shows: 'progress', percent: Math.round(progress) }
  }
  if (embedding?.state === 'ready') return { description: 'allReady', shows: 'ready' }
  if (embedding?.state === 'downloading') {
    const percent = Math.round(embedding.progress)
    return { description: 'searchDownloading', shows: 'progress', percent }
  }
  // A search model that failed lands here too, with the plain download offer instead of a retry.
  return { description: 'searchLater', shows: 'searchDownload' }
}
