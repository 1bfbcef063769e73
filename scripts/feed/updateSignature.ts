// The release's side of the update signature. The format is the application's own.

import { createPrivateKey, generateKeyPairSync, sign } from 'node:crypto'
import {
  canonicalSignedPayload,
  type SignedUpdatePayload,
  signatureFileName,
  verifySignedUpdate,
} from '../../src/main/updater/signature.ts'
import type { ReleasePlatform } from './releaseTarget.ts'

/** Each half is one line of base64, because the places that keep secrets corrupt line breaks. */
export function generateUpdateKeys(): { privateKey: string; publicKey: string } {
  const { privateKey, publicKey } = generateKeyPairSync('ed25519')
  return {
    privateKey: privateKey.export({ format: 'der', type: 'pkcs8' }).toString('base64'),
    publicKey: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
  }
}

export function signPayload(payload: SignedUpdatePayload, privateKeyBase64: string): string {
  const signed = Buffer.from(canonicalSignedPayload(payload))
  const der = Buffer.from(privateKeyBase64, 'base64')
  const key = createPrivateKey({ key: der, format: 'der', type: 'pkcs8' })
  return sign(null, signed, key).toString('base64')
}

interface SignedRelease {
  platform: ReleasePlatform
  version: string
  installerName: string
  installerSha512: string
  stableAliasName: string
  signature: string
  publicKeys: string[]
}

/** The signature files of a release. It throws for an installer that no copy would accept. */
export function planWindowsSignatureUploads(
  release: SignedRelease,
): { key: string; body: string }[] {
  const { version, installerName: filename, installerSha512: sha512, signature } = release
  if (release.platform !== 'win') return []

  const check = verifySignedUpdate({ version, filename, sha512 }, signature, release.publicKeys)
  if (!check.ok) {
    throw new Error(
      `refusing to upload ${filename}: ${check.reason}. The artifact is not provably signed for {version: ${version}, filename: ${filename}}.`,
    )
  }
  return [filename, release.stableAliasName].map((name) => ({
    key: signatureFileName(name),
    body: signature.trim(),
  }))
}
