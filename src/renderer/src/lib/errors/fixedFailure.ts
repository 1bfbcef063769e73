import { MODELS_MISSING_MSG } from '@kelo/shared-types'
import { catalogs } from '../../../../locales/index.ts'
import { i18n } from '../../i18n/i18n.ts'
import { messageOf } from './ipcError.ts'

const FAILURES = ['noSource', 'offline', 'download', 'models', 'document'] as const
const NOTE_REFUSALS = ['noteExtensionError', 'noteEncodingError', 'noteTooLargeError'] as const

/** The causes that the user can mend, as Node, FFmpeg, SQLite and Kelo itself name them. */
const MENDABLE = [
  [new RegExp(MODELS_MISSING_MSG), 'common:modelsMissing'],
  [/ENOSPC|EDQUOT|no space left|disk is full|quota exceeded/i, 'common:diskFull'],
] as const

/** What has failed, and why if the user can do something about it. All else is for the log. */
export function withMendableCause(failure: string, error: unknown): string {
  const [, cause] = MENDABLE.find(([pattern]) => pattern.test(messageOf(error))) ?? []
  return cause ? `${failure}: ${i18n.t(cause)}` : failure
}

/** The main process says why a download failed in Russian, whatever the language. */
export function fixedFailureText(message: string): string {
  const { failures } = catalogs.ru.importAndModels
  const key = FAILURES.find((known) => failures[known] === message)
  return key ? i18n.t(`importAndModels:failures.${key}`) : message
}

/** Why a document could not be added. What is not meant for the user is in the log only. */
export function addNoteFailureText(error: unknown): string {
  const reason = messageOf(error)
  const refusal = NOTE_REFUSALS.find((key) =>
    Object.values(catalogs).some(({ main }) => main[key] === reason),
  )
  if (refusal) return i18n.t(`main:${refusal}`)
  if (reason.startsWith('ENOENT')) return i18n.t('importAndModels:importProgressPill.fileMissing')
  return withMendableCause(i18n.t('importAndModels:failures.document'), error)
}
