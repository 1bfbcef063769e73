import { isIP } from 'node:net'
import { CALENDAR_URL_MAX } from '@kelo/validation'
import { isBlockedAddress, withoutBrackets } from './blockedAddresses.ts'

export type TargetReason = 'invalid_url' | 'insecure_url' | 'blocked'

/** A refusal holds nothing of the address, which may be a secret. */
type TargetResult = { ok: true; url: URL } | { ok: false; reason: TargetReason }

const BLOCKED_SUFFIXES = ['.local', '.localhost', '.internal', '.lan', '.home.arpa']
const FIRST_UNPRIVILEGED_PORT = 1024

const refuse = (reason: TargetReason): TargetResult => ({ ok: false, reason })

export function webcalToHttps(address: string): string {
  return address.replace(/^webcals?:/i, 'https:')
}

export function hostWithoutRootDot(url: URL): string {
  return url.hostname.replace(/\.$/, '')
}

/**
 * Whether an address may be contacted at all. A host name that passes may still resolve into a
 * private network; the client judges that when it connects.
 */
export function validateTarget(input: string, options: { allowWebcal: boolean }): TargetResult {
  const typed = input.trim()
  if (typed.length > CALENDAR_URL_MAX) return refuse('invalid_url')
  if (/^http:/i.test(typed)) return refuse('insecure_url')

  const address = options.allowWebcal ? webcalToHttps(typed) : typed
  const url = /^https:/i.test(address) ? URL.parse(address) : null
  if (!url || url.username || url.password || !hasAllowedPort(url)) return refuse('invalid_url')

  // By now the URL parser has turned forms such as 0x7f.1 into dotted quads.
  if (isIP(withoutBrackets(url.hostname))) {
    return isBlockedAddress(url.hostname) ? refuse('blocked') : { ok: true, url }
  }
  return isIntranetName(hostWithoutRootDot(url)) ? refuse('invalid_url') : { ok: true, url }
}

function hasAllowedPort({ port }: URL): boolean {
  return port === '' || Number(port) >= FIRST_UNPRIVILEGED_PORT
}

function isIntranetName(name: string): boolean {
  return !name.includes('.') || BLOCKED_SUFFIXES.some((suffix) => name.endsWith(suffix))
}
