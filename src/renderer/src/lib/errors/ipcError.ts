import { VALIDATION_MESSAGE_KEYS } from '@kelo/validation/messages'
import { errorMessage } from '../../../../shared/errors.ts'
import { i18n } from '../../i18n/i18n.ts'

const CHANNEL_PREFIX = /^Error invoking remote method '[^']*': (?:\w*Error(?:: |$))?/

const VALIDATION_KEY = new RegExp(VALIDATION_MESSAGE_KEYS.join('|').replaceAll('.', '\\.'))

/**
 * A failure's own words, without what the channel put before them. Empty for anything that is
 * neither an error nor a text.
 */
export function messageOf(error: unknown): string {
  if (!(error instanceof Error) && typeof error !== 'string') return ''
  return errorMessage(error).replace(CHANNEL_PREFIX, '')
}

/** The text of the validation rule that the main process refused a request for, if it names one. */
export function resolveIpcError(error: unknown, fallback: string): string {
  const found = VALIDATION_KEY.exec(messageOf(error))?.[0]
  const key = VALIDATION_MESSAGE_KEYS.find((known) => known === found)
  return key ? i18n.t(key) : fallback
}
