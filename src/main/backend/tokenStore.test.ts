/*
 * Runs the token store on a profile directory of its own and judges it by the files left there and
 * by what `load` answers. Failures come from spies on `secrets` and `fs.renameSync`, so that
 * locked keychains and busy files can be played one call at a time. The injected `wait` records
 * the pauses between reads.
 */
import fs from 'node:fs'
import { expect, test, vi } from 'vitest'
import { failWith, testProfile } from '../../../test/support/backend/testCloud.ts'
import { createTokenStore } from './tokenStore.ts'

function setUp() {
  const profile = testProfile()
  const files = () => fs.readdirSync(profile.userDataDir).sort()
  return { ...profile, files, store: createTokenStore(profile) }
}

test('keeps a token and an account id until they are cleared', async () => {
  const { store, files, wait } = setUp()
  store.storeAccountId('user-1')
  // An account id alone is no session, since only the token file counts.
  expect(store.hasPersistedSession()).toBe(false)
  store.store('token')

  expect(files()).toEqual(['account.bin', 'auth.bin'])
  expect(await store.load()).toEqual({ status: 'ok', token: 'token' })
  expect(store.loadAccountId()).toBe('user-1')

  store.clear()
  expect(files()).toEqual([])
  expect(await store.load()).toEqual({ status: 'empty' })
  expect(wait).not.toHaveBeenCalled()
})

test('writes nothing without encryption, and calls an earlier token unavailable', async () => {
  const { store, secrets, files } = setUp()
  const isAvailable = vi.spyOn(secrets, 'isAvailable').mockReturnValue(false)
  expect(store.store('token')).toBe(false)
  store.storeAccountId('user-1')
  expect(files()).toEqual([])

  isAvailable.mockReturnValue(true)
  store.store('token')
  // The token file exists by now, so the answer must be "unavailable": "empty" would mean signed
  // out.
  isAvailable.mockImplementation(failWith('no keyring'))
  expect(await store.load()).toEqual({ status: 'unavailable' })
})

test('outlasts a keychain that is locked for a moment, and gives up after three reads', async () => {
  const { store, secrets, wait } = setUp()
  const log = vi.spyOn(console, 'error')
  store.store('token')
  // Just the first read fails, so the second one, after a pause of 500 ms, finds the token.
  const decrypt = vi.spyOn(secrets, 'decrypt').mockImplementationOnce(failWith('locked'))
  expect(await store.load()).toEqual({ status: 'ok', token: 'token' })

  decrypt.mockImplementation(failWith('locked'))
  expect(await store.load()).toEqual({ status: 'unavailable' })
  // The first 500 belongs to the load that recovered; 500 and 1000 are the two pauses between
  // three failed reads. That also makes four logged errors: one and then three.
  expect(wait.mock.calls.flat()).toEqual([500, 500, 1000])
  expect(log).toHaveBeenCalledTimes(4)
  expect(log).toHaveBeenLastCalledWith('Kelo: keychain read failed', expect.any(Error))
})

test('stores a token although a scanner holds the file for a moment', async () => {
  const { store } = setUp()
  // Only the first rename fails, so the test passes only if the write tries again.
  vi.spyOn(fs, 'renameSync').mockImplementationOnce(failWith('EPERM'))
  store.store('token')
  expect(await store.load()).toEqual({ status: 'ok', token: 'token' })
})

// A full disk is not worth a second attempt, while a busy file gets three.
test.each([
  ['ENOSPC', 1],
  ['EBUSY', 3],
])('gives up on %s after %i renames and leaves no temporary file', (code, renames) => {
  const { store, files } = setUp()
  const rename = vi.spyOn(fs, 'renameSync').mockImplementation(failWith(code))
  expect(() => store.store('token')).toThrow(code)
  expect(rename).toHaveBeenCalledTimes(renames)
  expect(files()).toEqual([])
})
