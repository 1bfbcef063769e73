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

function setUp() {
  const profile = testProfile()
  const file = path.join(profile.userDataDir, 'calendarSecrets.bin')
  const plant = (text: string) => fs.writeFileSync(file, profile.secrets.encrypt(text))
  return { ...profile, file, plant, store: createConnectionStore(profile) }
}

test('keeps one encrypted entry for each connection', () => {
  const { store, file } = setUp()
  expect(store.remove('a')).toBe(true)
  expect(fs.existsSync(file)).toBe(false)

  for (const entry of [feed('a'), feed('b'), feed('c'), feed('a', 'new')]) store.upsert(entry)
  store.remove('b')

  expect(store.list()).toEqual([feed('c'), feed('a', 'new')])
  expect(fs.readFileSync(file, 'latin1')).not.toContain('token')
})

test('drops entries of an earlier format at the next write, and keeps unknown fields', () => {
  const { store, plant, secrets, file } = setUp()
  const newer = { ...feed('a'), colour: 'sage' }
  plant(JSON.stringify([{ connectionId: 'old' }, null, { ...feed('x'), url: 1 }, newer]))

  store.upsert(feed('b'))

  expect(JSON.parse(secrets.decrypt(fs.readFileSync(file)))).toEqual([newer, feed('b')])
})

test.each([
  ['holds no JSON', 'hunter2', true],
  ['holds no list', '{}', true],
  ["waits for the system's key", JSON.stringify([feed('a')]), false],
])('leaves alone, until it is cleared, a file that %s', (_, content, isAvailable) => {
  const { store, plant, secrets, file } = setUp()
  const log = vi.spyOn(console, 'error')
  plant(content)
  vi.spyOn(secrets, 'isAvailable').mockReturnValue(isAvailable)
  const before = fs.readFileSync(file)

  expect([store.list(), store.upsert(feed('b')), store.remove('a')]).toEqual([[], false, false])
  expect(fs.readFileSync(file)).toEqual(before)
  expect(log.mock.calls.join()).not.toContain('hunter2')

  store.clear()
  expect(fs.existsSync(file)).toBe(false)
})
