import { type AuthCredentials, authCredentialsSchema } from '@kelo/validation'
import { errorMessage } from '../../../../shared/errors.ts'
import { hasHttpStatus } from '../../lib/errors/network.ts'
import { extractErrorCode } from '../../lib/errors/refusalCode.ts'

export type ErrKind = 'invalid' | 'email_taken' | 'generic' | 'network'

/** Why a sign-in or a registration with these credentials failed. */
export function classifyError(error: unknown, credentials: AuthCredentials): ErrKind {
  if (extractErrorCode(error) === 'email_taken') return 'email_taken'
  if (errorMessage(error).includes('HTTP 401')) return 'invalid'
  // The channel refuses what no account could have. That carries no status, yet it is no outage.
  if (!authCredentialsSchema.safeParse(credentials).success) return 'invalid'
  return hasHttpStatus(error) ? 'generic' : 'network'
}
