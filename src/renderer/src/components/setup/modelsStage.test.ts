/*
 * Checks how the states of the speech models and the search model combine into one stage,
 * comparing only the fields that a row names.
 */
import type { ModelState } from '@kelo/shared-types'
import { expect, test } from 'vitest'
import { modelsStage } from './modelsStage.ts'

test.each<[ModelState, ModelState | undefined, object]>([
  ['downloading', 'downloading', { description: 'desc', percent: 41 }],
  ['error', 'ready', { description: 'error', shows: 'retry' }],
  ['ready', 'downloading', { description: 'searchDownloading', percent: 25 }],
  ['ready', 'error', { description: 'searchLater', shows: 'searchDownload' }],
  ['ready', undefined, { description: 'searchLater', shows: 'searchDownload' }],
])('with the speech models %s and the search model %s', (state, search, expected) => {
  // An undefined search state leaves `embedding` undefined, which ends in the offer to download
  // it.
  const embedding = search && { state: search, progress: 25 }
  expect(modelsStage({ state, progress: 40.5, embedding })).toMatchObject(expected)
})
