/*
 * Compares address keys with hashes of normal forms written out by hand, so a change to the form
 * or its separators shows up here.
 */
import { hash } from 'node:crypto'
import { expect, test } from 'vitest'
import { computeAddressKey } from './address.ts'

test('a feed has one key however its link is written, but for the case of its token', () => {
  const keyOf = (url: string) => computeAddressKey({ transport: 'ics', url })
  const key = hash('sha256', 'ics\nhttps://example.com/Tok?a=B')

  // Spaces, scheme, host case, root dot, default port and fragment drop out.
  expect(keyOf(' WEBCALS://Example.COM.:443/Tok?a=B#top ')).toBe(key)
  expect(keyOf('https://example.com/tok?a=B')).not.toBe(key)
})

test("an account's key holds its login in any case, and not its password", () => {
  const account = { serverUrl: 'https://example.com', username: 'Anna', password: 'pw' }
  expect(computeAddressKey({ transport: 'caldav', ...account })).toBe(
    hash('sha256', 'caldav\nhttps://example.com/\nanna'),
  )
})
