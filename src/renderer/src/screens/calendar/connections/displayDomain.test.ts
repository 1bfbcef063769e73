/*
 * Checks that a host is cut to its last two labels, or three under a suffix such as `co.uk`, while
 * single names and IP addresses stay whole.
 */
import { expect, test } from 'vitest'
import { displayDomain } from './displayDomain.ts'

test.each([
  ['P12.CalDAV.Example.com', 'example.com'],
  ['dav.example.co.uk', 'example.co.uk'],
  ['nas', 'nas'],
  ['203.0.113.7', '203.0.113.7'],
  ['[::ffff:203.0.113.7]', '[::ffff:203.0.113.7]'],
])('%s is shown as %s', (host, shown) => {
  expect(displayDomain(host)).toBe(shown)
})
