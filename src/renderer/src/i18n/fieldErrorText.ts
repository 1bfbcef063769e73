import { VALIDATION_MESSAGE_KEYS, type ValidationFieldError } from '@kelo/validation/messages'
import { i18n } from './i18n.ts'

/** The line under a field that a schema has refused. */
export function fieldErrorText({ key, params }: ValidationFieldError): string {
  const known = VALIDATION_MESSAGE_KEYS.find((candidate) => candidate === key)
  return i18n.t(known ?? 'validation.genericFieldError', { ...params })
}
