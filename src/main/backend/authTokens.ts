import { z } from 'zod'
import { readJsonObject } from '../../shared/json.ts'
import { parse } from './transport.ts'

const tokensSchema = z.object({
  /** The access token, a JWT. */
  token: z.string().min(1),
  refreshToken: z.string().min(1),
})
export type AuthTokens = z.output<typeof tokensSchema>

/** The pair in an answer. A captive portal also says 200, so the status alone proves nothing. */
export async function parseTokens(response: Response): Promise<AuthTokens> {
  const { data } = tokensSchema.safeParse(await parse(response))
  if (data) return data
  throw new Error('Kelo backend: the answer holds no tokens')
}

/** The account id that an access token names. Nothing is verified: that is the service's job. */
export function subOf(accessToken: string): string | null {
  const payload = accessToken.split('.')[1] ?? ''
  const sub = readJsonObject(Buffer.from(payload, 'base64url').toString())?.sub
  return typeof sub === 'string' && sub !== '' ? sub : null
}
