import { PROD_WEB_BASE_URL } from '@kelo/shared-types'
import { text } from '../text.ts'

export const HTTPS_PATHS: readonly string[] = ['/', '/download', '/help', '/privacy', '/terms']

/** An announcement may open a few known pages of the product's website, and nothing else. */
export function isAllowedAnnouncementUrl(value: string): boolean {
  if (!URL.canParse(value)) return false
  const { protocol, hostname, port, username, password, search, hash, pathname } = new URL(value)
  return (
    protocol === 'https:' &&
    hostname === new URL(PROD_WEB_BASE_URL).hostname &&
    [port, username, password, search, hash].every((part) => part === '') &&
    HTTPS_PATHS.includes(pathname)
  )
}

export const safeUrl = text(0, 2048).refine(isAllowedAnnouncementUrl)
