import { errorMessage } from '../../shared/errors.ts'
import { readJsonObject } from '../../shared/json.ts'

export const ACCOUNT_CHANGED_MESSAGE = 'Kelo: account changed during the request'

// A closed list, because the message ends up in the page's console.
const CARRIED_ERROR_FIELDS = ['neededSeconds', 'availableSeconds']

/**
 * A refusal by the service. Only a message reaches the page, so the code and the figures travel in
 * it: "Kelo backend: HTTP 402 [quota_exceeded][neededSeconds=2700,availableSeconds=1200]".
 */
export class HttpError extends Error {
  override readonly name = 'HttpError'
  readonly status: number
  readonly body: string
  readonly code: string | undefined

  constructor(status: number, body = '') {
    const members = readJsonObject(body) ?? {}
    const code = [members.code, members.message].find((value) => typeof value === 'string')
    const details = code ? ` [${code}]${formatNumericBody(members)}` : ''
    super(`Kelo backend: HTTP ${status}${details}`)
    this.status = status
    this.body = body
    this.code = code
  }
}

/** Whether the service holds no consent of the account. A stream says so in a frame of its own. */
export function isConsentRefusal(error: unknown): boolean {
  const code = error instanceof HttpError ? error.code : errorMessage(error)
  return code?.toLowerCase() === 'consent_required'
}

/** The renewal of the tokens was refused, which says nothing about the request that needed them. */
export class TokenRefreshError extends HttpError {}

export class SessionExpiredError extends Error {
  override readonly name = 'SessionExpiredError'

  constructor() {
    super('Kelo backend: session expired')
  }
}

/** A refresh token is stored but cannot be read right now. The user may well be signed in. */
export class KeychainUnavailableError extends Error {
  override readonly name = 'KeychainUnavailableError'

  constructor() {
    super('Kelo: refresh token unreadable (keychain unavailable)')
  }
}

function formatNumericBody(members: Record<string, unknown>): string {
  const figures = CARRIED_ERROR_FIELDS.filter((field) => Number.isFinite(members[field])).map(
    (field) => `${field}=${members[field]}`,
  )
  return figures.length > 0 ? `[${figures.join(',')}]` : ''
}
