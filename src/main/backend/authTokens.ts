import { readJsonObject } from '../../shared/json.ts'
import { parse } from './transport.ts'

export interface AuthTokens {
  /** The access token, a JWT. */
  token: string
  refreshToken: string
}

/** The pair in an answer. A captive portal also says 200, so the status alone proves nothing. */
export async function parseTokens(response: Response): Promise<AuthTokens> {
  const answer = await parse<Record<string, unknown> | null | undefined>(response)
  const { token, refreshToken } = answer ?? {}
  if (isFilledText(token) && isFilledText(refreshToken)) return { token, refreshToken }
  throw new Error('Kelo backend: the answer holds no tokens')
}

/** The account id that an access token names. Nothing is verified: that is the service's job. */
export function subOf(accessToken: string): string | null {
  const payload = accessToken.split('.')[1] ?? ''
  const sub = readJsonObject(Buffer.from(payload, 'base64url').toString())?.sub
  return isFilledText(sub) ? sub : null
}

function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}
