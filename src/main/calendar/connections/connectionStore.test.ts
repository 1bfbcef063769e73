/*
 * Exercises the connection store on real files in a test profile. Some tests go through the store
 * alone, others plant a file first, to see when its content is kept, dropped or put aside.
 * Comparing the file's bytes before and after shows that a call wrote nothing.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { testProfile } from '../../../../test/support/backend/testCloud.ts'
import { type CalendarSecret, createConnectionStore } from './connectionStore.ts'

const feed = (connectionId: string, url = 'https://example.com/token'): CalendarSecret => ({
  transport: 'ics',
  connectionId,
  url,
})

/**
 * `plant` encrypts with the profile's own secrets, so the store can decrypt content that it would
 * not write itself.
 */
function setUp() {
  const profile = testProfile()
  const file = path.join(profile.userDataDir, 'calendarSecrets.bin')
  const plant = (text: string) => fs.writeFileSync(file, profile.secrets.encrypt(text))
  return { ...profile, file, plant, store: createConnectionStore(profile) }
}

test('keeps one encrypted entry for each connection', () => {
  const { store, file } = setUp()
  // An absent entry counts as removed, and no file is created for it.
  expect(store.remove('a')).toBe(true)
  expect(fs.existsSync(file)).toBe(false)

  // The second `a` replaces the first and moves to the end, hence `c` before `a` below.
  for (const entry of [feed('a'), feed('b'), feed('c'), feed('a', 'new')]) store.upsert(entry)
  store.remove('b')

  expect(store.list()).toEqual([feed('c'), feed('a', 'new')])
  expect(fs.readFileSync(file, 'latin1')).not.toContain('token')
})

test('drops entries of an earlier format at the next write, and keeps unknown fields', () => {
  const { store, plant, secrets, file } = setUp()
  const newer = { ...feed('a'), colour: 'sage' }
  // The first three entries fail the schema: no transport, null, and a number as `url`.
  plant(JSON.stringify([{ connectionId: 'old' }, null, { ...feed('x'), url: 1 }, newer]))

  store.upsert(feed('b'))

  expect(JSON.parse(secrets.decrypt(fs.readFileSync(file)))).toEqual([newer, feed('b')])
})

test("leaves a file alone that waits for the system's key, until it is cleared", () => {
  const { store, plant, secrets, file } = setUp()
  plant(JSON.stringify([feed('a')]))
  vi.spyOn(secrets, 'isAvailable').mockReturnValue(false)
  const before = fs.readFileSync(file)

  // `remove` gives false here, because the entry may become readable again.
  expect([store.list(), store.upsert(feed('b')), store.remove('a')]).toEqual([[], false, false])
  expect(fs.readFileSync(file)).toEqual(before)

  store.clear()
  expect(fs.existsSync(file)).toBe(false)
})

test.each([
  ['no JSON', 'hunter2'],
  ['no list', '{}'],
])('puts a file with %s aside, but only to store a new connection', (_, content) => {
  const { store, plant, file, userDataDir } = setUp()
  const log = vi.spyOn(console, 'error')
  plant(content)
  const before = fs.readFileSync(file)

  // Encryption works here, so the content itself is unusable and `remove` can report true without
  // writing.
  expect([store.list(), store.remove('a')]).toEqual([[], true])
  expect(fs.readFileSync(file)).toEqual(before)

  store.upsert(feed('b'))
  expect(store.list()).toEqual([feed('b')])
  const [aside = ''] = fs.globSync('*.unreadable-*', { cwd: userDataDir })
  expect(fs.readFileSync(path.join(userDataDir, aside))).toEqual(before)
  // A JSON parse error can quote its input, which here stands in for a password.
  expect(log.mock.calls.join()).not.toContain('hunter2')
})
