// The proof of origin of a Windows installer. The release scripts sign what this file defines.

import { createPublicKey, verify } from 'node:crypto'
import { errorMessage } from '../../shared/errors.ts'
import { digestFile } from '../util/digestFile.ts'

/** Version and name are signed too, so that an old installer cannot be offered as a new one. */
export interface SignedUpdatePayload {
  version: string
  filename: string
  sha512: string
}

export type SignatureCheck = { ok: true } | { ok: false; reason: string }

export const NO_PUBLIC_KEY = 'no update-signing public key available'

export const refusal = (reason: string): SignatureCheck => ({ ok: false, reason })

/** The name under which a file's signature lies beside it in the feed. */
export const signatureFileName = (filename: string): string => `${filename}.sig`

export const sha512Base64 = (file: string): Promise<string> => digestFile(file, 'sha512', 'base64')

/** The text that is signed. Installed copies build it too, so it can never change. */
export function canonicalSignedPayload({ version, filename, sha512 }: SignedUpdatePayload): string {
  const fields = { version, filename, sha512 }
  for (const [name, value] of Object.entries(fields)) {
    if (typeof value !== 'string' || value === '') {
      throw new Error(`update signature payload: "${name}" must be a non-empty string`)
    }
  }
  return JSON.stringify(fields)
}

function isSignedBy(publicKeyBase64: string, signed: Buffer, signature: Buffer): boolean {
  try {
    const der = Buffer.from(publicKeyBase64, 'base64')
    const key = createPublicKey({ key: der, format: 'der', type: 'spki' })
    return key.asymmetricKeyType === 'ed25519' && verify(null, signed, key, signature)
  } catch {
    // A key that cannot be read verifies nothing; the next one still may.
    return false
  }
}

/** Passes when any one of the keys verifies the signature. It never throws. */
export function verifySignedUpdate(
  payload: SignedUpdatePayload,
  signatureBase64: string,
  publicKeysBase64: string[],
): SignatureCheck {
  const keys = publicKeysBase64.filter(Boolean)
  if (keys.length === 0) return refusal(NO_PUBLIC_KEY)
  if (signatureBase64.trim() === '') return refusal('no signature')

  try {
    const signed = Buffer.from(canonicalSignedPayload(payload))
    const signature = Buffer.from(signatureBase64.trim(), 'base64')
    if (keys.some((key) => isSignedBy(key, signed, signature))) return { ok: true }
    return refusal('signature does not match {version, filename, sha512}')
  } catch (error) {
    return refusal(errorMessage(error))
  }
}
