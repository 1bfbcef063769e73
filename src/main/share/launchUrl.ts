import type { ShareMailClient } from '@kelo/shared-types'
import { shareEmail } from '@kelo/validation'

const WEB_URL_BUDGET = 6000
const MAILTO_URL_BUDGET = 1800

/** Each page's address ends where its next parameter begins. */
const COMPOSE_PAGES = {
  yamail: { address: 'https://mail.yandex.ru/compose?', subjectParameter: 'subject' },
  gmail: { address: 'https://mail.google.com/mail/?view=cm&fs=1&', subjectParameter: 'su' },
  mailru: { address: 'https://e.mail.ru/compose/?', subjectParameter: 'subject' },
} satisfies Record<Exclude<ShareMailClient, 'app'>, unknown>

export interface LaunchUrl {
  url: string
  /** The recipients would have made the link too long. */
  toDropped: boolean
}

// Half of a surrogate pair would make the encoder throw.
const encode = (text: string) => encodeURIComponent(text.toWellFormed())

function composeLink(client: ShareMailClient, recipients: string[], subject: string): string {
  const to = recipients.map(encode).join(',')
  if (client === 'app') return `mailto:${to}?subject=${encode(subject)}`
  const { address, subjectParameter } = COMPOSE_PAGES[client]
  return `${address}${to && `to=${to}&`}${subjectParameter}=${encode(subject)}`
}

/** The link that starts a new letter. It has all the recipients or none, and never a body. */
export function buildLaunchUrl(
  client: ShareMailClient,
  recipients: string[],
  subject: string,
): LaunchUrl {
  if (recipients.some((address) => !shareEmail.safeParse(address).success)) {
    throw new Error('invalid_recipient')
  }
  const url = composeLink(client, recipients, subject)
  const budget = client === 'app' ? MAILTO_URL_BUDGET : WEB_URL_BUDGET
  if (recipients.length === 0 || url.length <= budget) return { url, toDropped: false }
  return { url: composeLink(client, [], subject), toDropped: true }
}
