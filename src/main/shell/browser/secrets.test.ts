/*
 * Runs the encryption together with the real key loading, against a key file on disk and a keyring
 * in memory that can be locked. Each `createAesSecrets` acts as a fresh launch, because the loaded
 * key is cached inside it.
 */
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { createAesSecrets } from './secrets.ts'
import { type Keyring, loadSecretsKey } from './secretsKey.ts'

function fakeKeyring() {
  const entries = new Map<string, string>()
  const state = { locked: false }
  function unlocked() {
    if (state.locked) throw new Error('locked')
    return entries
  }
  const keyring: Keyring = {
    read: (account) => unlocked().get(account) ?? null,
    write: (account, secret) => void unlocked().set(account, secret),
  }
  return { keyring, state }
}

test('without a keyring, secrets survive a restart under a key that only the user can read', () => {
  const keyFile = path.join(tempDir(), 'key')
  const { keyring, state } = fakeKeyring()
  // Locked before the key exists, so writing to the keyring throws and the key itself goes into
  // the file.
  state.locked = true
  const launch = () => createAesSecrets(() => loadSecretsKey(keyFile, keyring))

  const bytes = Buffer.from(launch().encrypt('refresh-token'))

  expect(bytes.includes('refresh-token')).toBe(false)
  expect(launch().decrypt(bytes)).toBe('refresh-token')
  // One missing byte of ciphertext makes the authentication tag fail.
  expect(() => launch().decrypt(bytes.subarray(0, -1))).toThrow()
  if (process.platform !== 'win32') expect(fs.statSync(keyFile).mode & 0o777).toBe(0o600)
})

test('a keyring that is locked for a while costs no secret', () => {
  const keyFile = path.join(tempDir(), 'key')
  const { keyring, state } = fakeKeyring()
  const bytes = createAesSecrets(() => loadSecretsKey(keyFile, keyring)).encrypt('password')
  // Has not loaded its key yet, so it meets the lock below.
  const secrets = createAesSecrets(() => loadSecretsKey(keyFile, keyring))

  state.locked = true
  expect(secrets.isAvailable()).toBe(false)

  // The failed load was not cached, so the same object succeeds now.
  state.locked = false
  expect(secrets.decrypt(bytes)).toBe('password')
})
