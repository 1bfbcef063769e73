/** Carries `CLIENT_API_VERSION` on every request to the cloud service. */
export const CLIENT_API_HEADER = 'x-kelo-client-api'
export const CLIENT_API_VERSION = 2

export const ANNOUNCEMENT_CACHE_MS = 3_600_000

/** Why an e-mail code is asked for: again on the code screen, or to start confirming. */
export const RESEND_VERIFICATION_KINDS = ['resend', 'confirm'] as const
export type ResendVerificationKind = (typeof RESEND_VERIFICATION_KINDS)[number]

/** The signed-in account as the cloud service describes it. */
export interface MeResponse {
  email: string
  emailVerified: boolean
  name: string | null
  /** Whether the account has agreed to cloud processing. Absent: the service does not say. */
  hasCloudConsent?: boolean
  /** The personal-data terms have changed since the user accepted them. */
  pdnConsentOutdated: boolean
}

/** The structure that a summary follows: one of the service's, or the account's own. */
export interface Template {
  id: string
  name: string
  desc?: string
  structure: string
  builtin: boolean
}

/** A language model that the agent can answer with. */
export interface ModelDescriptor {
  id: string
  label: string
  contextWindow: number
  maxOutputTokens: number
  /** Its price relative to the default model's. */
  costMultiplier: number
}
