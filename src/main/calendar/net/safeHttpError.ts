import { errorCode } from '../../../shared/errors.ts'
import type { TargetReason } from './addressPolicy.ts'

export type SafeHttpReason =
  TargetReason | 'redirect_blocked' | 'too_large' | 'timeout' | 'unreachable' | 'tls'

/** Holds a reason and nothing else: the errors of the network quote addresses, which are secret. */
export class SafeHttpError extends Error {
  override readonly name = 'SafeHttpError'
  readonly reason: SafeHttpReason

  constructor(reason: SafeHttpReason) {
    super(reason)
    this.reason = reason
  }
}

const TLS_FAILURE =
  /^(CERT_|UNABLE_TO_|DEPTH_ZERO|SELF_SIGNED|HOSTNAME_MISMATCH|ERR_(TLS|SSL|OSSL)_|EPROTO$)/

export function classify(error: unknown): SafeHttpError {
  if (error instanceof SafeHttpError) return error
  return new SafeHttpError(TLS_FAILURE.test(errorCode(error) ?? '') ? 'tls' : 'unreachable')
}
