/** Carries `CLIENT_API_VERSION` on every request to the cloud service. */
export const CLIENT_API_HEADER = 'x-kelo-client-api'
export const CLIENT_API_VERSION = 2

export const ANNOUNCEMENT_CACHE_MS = 3_600_000

/** Why an e-mail code is asked for: again on the code screen, or to start confirming. */
export const RESEND_VERIFICATION_KINDS = ['resend', 'confirm'] as const
export type ResendVerificationKind = (typeof RESEND_VERIFICATION_KINDS)[number]
