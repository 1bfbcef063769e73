/*
 * Maps the model status to what the setup row shows. The order of the checks matters: the
 * embedding's state is looked at only after the speech models are neither absent, failed nor
 * downloading.
 */
import type { ModelStatus } from '@kelo/shared-types'
import type { TextKeyOf } from '../../i18n/i18n.ts'

/**
 * The percent exists only beside 'progress', so code has to check `shows` before reading it.
 */
export type ModelsStage = { description: TextKeyOf<'onboarding'> } & (
  | { shows: 'download' | 'retry' | 'searchDownload' | 'ready' }
  | { shows: 'progress'; percent: number }
)

/** Recording works once the speech models are there, so the search model is never a wait. */
export function modelsStage({ state, progress, embedding }: ModelStatus): ModelsStage {
  if (state === 'absent') return { description: 'model.desc', shows: 'download' }
  if (state === 'error') return { description: 'model.error', shows: 'retry' }
  if (state === 'downloading') {
    return { description: 'model.desc', shows: 'progress', percent: Math.round(progress) }
  }
  // A missing embedding, or one in a state other than these two, falls through to the offer to
  // download it.
  if (embedding?.state === 'ready') return { description: 'model.allReady', shows: 'ready' }
  if (embedding?.state === 'downloading') {
    const percent = Math.round(embedding.progress)
    return { description: 'model.searchDownloading', shows: 'progress', percent }
  }
  return { description: 'model.searchLater', shows: 'searchDownload' }
}
