export const AUDIO_SCHEME = 'kelo-audio'
export const MEETING_AUDIO_BASE = `${AUDIO_SCHEME}://meeting/`

/** The id rides in the path, because the host of an address is case-folded. */
export function meetingAudioUrl(meetingId: string, base = MEETING_AUDIO_BASE): string {
  return base + encodeURIComponent(meetingId)
}

/** Throws for an address that does not parse or holds a malformed escape. */
export function meetingIdFromAudioUrl(url: string): string | undefined {
  const { host, pathname } = new URL(url)
  if (host !== 'meeting') return undefined
  const id = decodeURIComponent(pathname.slice(1))
  return id === '' || id.includes('/') ? undefined : id
}
