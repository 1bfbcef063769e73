/*
 * Checks which calendar addresses may be contacted, on two levels. Bare IP addresses go straight
 * to `isBlockedAddress`, one list at the inner edge of the blocked ranges and one just beyond
 * them, so that a wrong prefix length shows. Whole URLs go through `validateTarget`, whose result
 * `verdict` folds into a single string. The lists are plain text that `words` splits.
 */
import { expect, test } from 'vitest'
import { validateTarget } from './addressPolicy.ts'
import { isBlockedAddress } from './blockedAddresses.ts'

const words = (text: string) => text.trim().split(/\s+/)

function verdict(address: string, allowWebcal = false): string {
  const target = validateTarget(address, { allowWebcal })
  return target.ok ? target.url.href : target.reason
}

test('blocks every range to its last address, and whatever cannot be read', () => {
  const blocked = words(`
    0.255.255.255 10.255.255.255 100.127.255.255 127.255.255.255 169.254.255.255 172.31.255.255
    192.0.0.255 192.0.2.255 192.88.99.255 192.168.255.255 198.19.255.255 198.51.100.255
    203.0.113.255 239.255.255.255 255.255.255.255
    :: [::1] ::ffff:ffff 64:ff9b::ffff:ffff 64:ff9b:1:ffff::1 100::ffff:ffff:ffff:ffff
    2001:1ff:ffff::1 2001:db8:ffff::1 2002:ffff::1 fdff::1 febf::1 feff::1 ffff::1
    ::ffff:127.0.0.1 ::FFFF:A00:5 0:0:0:0:0:ffff:a9fe:a9fe
    nope 1.2.3 0x7f.1 2130706433 01.2.3.4 999.1.1.1 2003::1%eth0 ::: 1::2::3 g::1`)
  // `words` cannot yield an empty string from this list, so it is added by hand. Filtering makes a
  // failure show the addresses that slipped through.
  expect([...blocked, ''].filter((address) => !isBlockedAddress(address))).toEqual([])
})

test('allows the public addresses next to the ranges', () => {
  const allowed = words(`
    1.0.0.0 11.0.0.0 100.63.255.255 100.128.0.0 126.255.255.255 169.255.0.0 172.15.255.255
    172.32.0.0 192.0.1.0 192.0.3.0 192.88.98.255 192.169.0.0 198.17.255.255 198.20.0.0
    198.51.101.0 203.0.112.255 223.255.255.255
    ::1:0:0 64:ff9b::1:0:0 64:ff9b:2:: 100:0:0:1:: 2001:200:: 2001:db9:: [2003::] fe00::
    ::ffff:8.8.8.8 ::ffff:808:808`)
  expect(allowed.filter(isBlockedAddress)).toEqual([])
})

// `HTTP:%%%` is insecure and not invalid, because the scheme is looked at before the URL is
// parsed.
test.each([
  ['insecure_url', 'http://example.com HTTP:%%%'],
  [
    'invalid_url',
    'example.com ftp://example.com javascript:alert(1) webcal://example.com https://',
  ],
  ['invalid_url', 'https://anna:pw@example.com https://anna@example.com https://[fe80::1%25eth0]'],
  ['invalid_url', 'https://example.com:1023 https://example.com:0 https://example.com:65536'],
  ['invalid_url', 'https://LOCALHOST. https://intranet https://x.LOCAL https://a.home.arpa.'],
  ['invalid_url', 'https://a.localhost https://a.internal https://a.lan'],
  ['blocked', 'https://127.0.0.1 https://[::1] https://[::ffff:127.0.0.1] https://[fd00::1]'],
  ['blocked', 'https://2130706433 https://0x7f.1 https://0177.0.0.1 https://0xa9fea9fe'],
])('refuses as %s: %s', (reason, addresses) => {
  for (const address of words(addresses)) expect(verdict(address), address).toBe(reason)
})

test('accepts public HTTPS addresses of up to 2048 characters, and webcal where allowed', () => {
  const longest = 'https://example.com/'.padEnd(2048, 'a')
  for (const address of [
    'https://a.plan:1024/',
    'https://8.8.8.8/',
    'https://[2003::]/',
    longest,
  ]) {
    // The space and the newline are trimmed before the length is measured, so the longest address
    // passes with 2050 characters typed.
    expect(verdict(` ${address}\n`)).toBe(address)
  }
  expect(verdict(`${longest}a`)).toBe('invalid_url')
  // Port 443 lies below 1024 but passes, since the URL parser drops the default port and leaves
  // `port` empty.
  expect(verdict('WEBCALS://Example.com:443/Tok', true)).toBe('https://example.com/Tok')
})
