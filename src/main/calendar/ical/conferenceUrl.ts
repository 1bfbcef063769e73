import { CALENDAR_URL_MAX } from '@kelo/validation'
import type { RawVEvent } from './parse.ts'
import { isConferenceHost } from './videoCallHosts.ts'

/**
 * The first link to a video call, as it was written. Only its host counts: the text comes from
 * strangers, and the link becomes a button to join.
 */
export function extractConferenceUrl({
  description = '',
  location = '',
}: Pick<RawVEvent, 'description' | 'location'>): string | undefined {
  for (const [link] of `${description} ${location}`.matchAll(/https?:\/\/[^\s<>"]+/g)) {
    const url = link.length <= CALENDAR_URL_MAX ? URL.parse(link) : null
    if (url && isConferenceHost(url.hostname)) return link
  }
  return undefined
}
