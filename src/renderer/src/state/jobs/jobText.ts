/*
 * Puts a job into words, in the language current at the time of the call.
 */
import { i18n } from '../../i18n/i18n.ts'
import type { ImportJob } from './slots.ts'

function stageOf(job: ImportJob) {
  // Tested first, so decoding alone reads as importing whatever the source.
  if (job.audioOnly) return 'importing'
  return job.source === 'diarization' ? 'diarizing' : 'processing'
}

/** The stage that the work is at, or why it failed. */
export function jobLabel(job: ImportJob): string {
  if (job.phase === 'error' && job.message) return job.message()
  const label = job.phase === 'error' ? 'defaultError' : stageOf(job)
  return i18n.t(`importAndModels:importProgressPill.${label}`)
}

/**
 * An error stands without the title, which its own message may already contain.
 */
export const jobText = (job: ImportJob): string =>
  job.phase === 'error' ? jobLabel(job) : `${job.title} · ${jobLabel(job)}`
