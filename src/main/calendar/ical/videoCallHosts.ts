const VIDEO_CALL_HOSTS = [
  'zoom.us',
  'meet.google.com',
  'telemost.yandex.ru',
  'telemost.360.yandex.ru',
  'teams.microsoft.com',
  'webinar.ru',
]

/** A service that anyone can host under a domain of their own. */
const SELF_HOSTED_LABEL = 'jitsi'

export function isConferenceHost(hostname: string): boolean {
  const host = hostname.toLowerCase()
  return (
    VIDEO_CALL_HOSTS.some((known) => host === known || host.endsWith(`.${known}`)) ||
    host.split('.').includes(SELF_HOSTED_LABEL)
  )
}
