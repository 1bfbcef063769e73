/*
 * Checks the links that start a letter, for the three web pages and the `mailto:` form. The cases
 * pin the exact encoding, the point at which recipients are dropped, and the addresses that make
 * the builder throw instead of returning a link.
 */
import { expect, test } from 'vitest'
import { buildLaunchUrl } from './launchUrl.ts'

const TO = "a%2Bb%40example.com,o'neil%40example.com"
const SUBJECT = '%D0%AF%20%26to%3Dx%26body%3D%23%2B%0A%EF%BF%BD'

test.each([
  ['yamail', `https://mail.yandex.ru/compose?to=${TO}&subject=${SUBJECT}`],
  ['gmail', `https://mail.google.com/mail/?view=cm&fs=1&to=${TO}&su=${SUBJECT}`],
  ['mailru', `https://e.mail.ru/compose/?to=${TO}&subject=${SUBJECT}`],
  ['app', `mailto:${TO}?subject=${SUBJECT}`],
] as const)('no subject or address adds a parameter to the link of %s', (client, url) => {
  const recipients = ['a+b@example.com', "o'neil@example.com"]
  const link = buildLaunchUrl(client, recipients, 'Я &to=x&body=#+\n\ud83d')
  expect(link).toEqual({ url, toDropped: false })
})

test.each([
  ['gmail', 6000, 'https://mail.google.com/mail/?view=cm&fs=1&su='],
  ['yamail', 6000, 'https://mail.yandex.ru/compose?subject='],
  ['app', 1800, 'mailto:?subject='],
] as const)('%s keeps its recipients up to %i characters', (client, budget, withoutThem) => {
  const link = (subject: string) => buildLaunchUrl(client, ['a@example.com', 'b@a.com'], subject)
  // With its recipients and this subject the link is exactly as long as the budget, since `s`
  // encodes to one character. One more `s` tips it over.
  const longest = 's'.repeat(budget - link('').url.length)
  expect(link(longest).toDropped).toBe(false)
  expect(link(`${longest}s`)).toEqual({ url: `${withoutThem}${longest}s`, toDropped: true })
})

test.each(['a@host', 'a@example.com?bcc=b@example.com', 'a@example.com\r\nBcc: b@example.com'])(
  '%j is no recipient',
  (address) => {
    const build = () => buildLaunchUrl('app', ['b@example.com', address], 's')
    expect(build).toThrow('invalid_recipient')
  },
)
