import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { Secrets } from '../shell.ts'

export const SECRETS_KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16

/** AES-GCM under a key that is fetched at first use. The bytes are nonce, tag, ciphertext. */
export function createAesSecrets(loadKey: () => Uint8Array): Secrets {
  let loaded: Uint8Array | undefined
  const key = () => (loaded ??= loadKey())

  return {
    isAvailable() {
      try {
        return key().length === SECRETS_KEY_BYTES
      } catch {
        // Callers go on without stored secrets, and the next call tries the key again.
        return false
      }
    },

    encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv('aes-256-gcm', key(), nonce)
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), body])
    },

    decrypt(bytes) {
      const decipher = createDecipheriv('aes-256-gcm', key(), bytes.subarray(0, NONCE_BYTES), {
        authTagLength: TAG_BYTES,
      })
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES))
      const body = decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES))
      return Buffer.concat([body, decipher.final()]).toString('utf8')
    },
  }
}
