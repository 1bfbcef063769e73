import { randomBytes } from 'node:crypto'
import fs from 'node:fs'
import { createRequire } from 'node:module'
import { PRIVATE_FILE_MODE, writeFileAtomicSync } from '../../util/atomicFile.ts'
import { SECRETS_KEY_BYTES } from './secrets.ts'

/** What the key file holds in place of the key when the key is in the keyring. */
const IN_KEYRING = 'keyring'

export interface Keyring {
  read(account: string): string | null
  write(account: string, secret: string): void
}

function keyringEntry(account: string) {
  // Loaded late, so that a machine without the native module merely has no keyring.
  const { Entry }: typeof import('@napi-rs/keyring') = createRequire(import.meta.url)(
    '@napi-rs/keyring',
  )
  // On Linux the module would otherwise fall back to the kernel's keyring, which a restart empties.
  return new Entry('Kelo', account, { linux: { store: 'secret-service' } })
}

export const systemKeyring: Keyring = {
  read: (account) => keyringEntry(account).getPassword(),
  write: (account, secret) => keyringEntry(account).setPassword(secret),
}

function createKey(keyFile: string, keyring: Keyring | undefined): void {
  const key = randomBytes(SECRETS_KEY_BYTES).toString('base64')
  let content = key
  try {
    if (keyring) {
      keyring.write(keyFile, key)
      content = IN_KEYRING
    }
  } catch {
    // No keyring answers here, so the key goes into the file that only this user can read.
  }
  writeFileAtomicSync(keyFile, content, { mode: PRIVATE_FILE_MODE })
}

/**
 * The profile's key, made at first use. Where it lives is decided once: a keyring that is locked
 * later makes this throw, because a new key would orphan every stored secret.
 */
export function loadSecretsKey(keyFile: string, keyring?: Keyring): Uint8Array {
  if (!fs.existsSync(keyFile)) createKey(keyFile, keyring)
  const content = fs.readFileSync(keyFile, 'utf8')
  const key = content === IN_KEYRING ? keyring?.read(keyFile) : content
  if (!key) throw new Error('Kelo: the keyring does not hold the key of this profile')
  return Buffer.from(key, 'base64')
}
