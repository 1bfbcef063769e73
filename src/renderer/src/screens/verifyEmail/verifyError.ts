import { errorMessage } from '../../../../shared/errors.ts'
import { hasHttpStatus } from '../../lib/errors/network.ts'
import { extractErrorCode } from '../../lib/errors/refusalCode.ts'

/** The service voids a code after this many wrong answers, but refuses it like any wrong one. */
export const MAX_CODE_ATTEMPTS = 5

/** One mailing a minute stays clear of the service's throttle. */
export const RESEND_COOLDOWN_MS = 60_000

export type VerifyError = 'invalid' | 'tooMany' | 'network' | 'generic'

export function isThrottled(error: unknown): boolean {
  return errorMessage(error).includes('HTTP 429')
}

export function classifyVerifyError(error: unknown, wrongAnswersBefore: number): VerifyError {
  if (extractErrorCode(error) === 'verification_code_invalid') {
    return wrongAnswersBefore + 1 >= MAX_CODE_ATTEMPTS ? 'tooMany' : 'invalid'
  }
  if (isThrottled(error)) return 'tooMany'
  return hasHttpStatus(error) ? 'generic' : 'network'
}

export function blamesTheCode(error: VerifyError | null): boolean {
  return error === 'invalid' || error === 'tooMany'
}
