import { hash } from 'node:crypto'
import type { CalendarSource } from '../adapters/contract.ts'
import { hostWithoutRootDot, webcalToHttps } from '../net/addressPolicy.ts'

export function addressOf(source: CalendarSource): string {
  return source.transport === 'ics' ? source.url : source.serverUrl
}

/** Paths and queries keep their letter case, because the tokens in them depend on it. */
function normalUrl(source: CalendarSource): URL | null {
  const url = URL.parse(webcalToHttps(addressOf(source).trim()))
  if (url) {
    url.hash = ''
    url.hostname = hostWithoutRootDot(url)
  }
  return url
}

/** Equal for two ways of writing one calendar's address, without giving the address away. */
export function computeAddressKey(source: CalendarSource): string {
  const address = normalUrl(source)?.href ?? addressOf(source).trim()
  const account = source.transport === 'caldav' ? [source.username.toLowerCase()] : []
  return hash('sha256', [source.transport, address, ...account].join('\n'))
}

/** The only part of an address that may be shown or stored in the clear. */
export function hostOf(source: CalendarSource): string {
  return normalUrl(source)?.hostname ?? ''
}
