// The only step that holds the private key. It never sees the installer, and prints neither the
// key nor the signature.

import { type SignedUpdatePayload, verifySignedUpdate } from '../../src/main/updater/signature.ts'
import { errorMessage } from '../../src/shared/errors.ts'
import { signPayload } from '../feed/updateSignature.ts'
import { Refusal, runStep } from '../lib/pipelineStep.ts'

/**
 * An error from `signPayload` leaves here as a Refusal with its message, so a damaged key ends the
 * step with status 1 and a line that starts with `signing failed`.
 */
function signOrRefuse(payload: SignedUpdatePayload, privateKey: string): string {
  try {
    return signPayload(payload, privateKey)
  } catch (error) {
    throw new Refusal(`signing failed: ${errorMessage(error)}`)
  }
}

await runStep('sign-update', ({ args: [version, filename, sha512], requireEnv, say, handOn }) => {
  // An empty argument is refused like an absent one, before either key is read.
  if (!version || !filename || !sha512) {
    throw new Refusal(
      'usage: node scripts/release/sign-update.ts <version> <filename> <sha512-base64>',
    )
  }
  const privateKey = requireEnv('KELO_UPDATE_SIGNING_KEY')
  const publicKey = requireEnv('KELO_UPDATE_PUBLIC_KEY')

  const payload = { version, filename, sha512 }
  const signature = signOrRefuse(payload, privateKey)
  // The fresh signature is checked before it is handed on. With keys from two different pairs
  // signing itself succeeds, and the mismatch shows only here.
  const check = verifySignedUpdate(payload, signature, [publicKey])
  if (!check.ok) {
    throw new Refusal(
      `the produced signature does not verify against KELO_UPDATE_PUBLIC_KEY (${check.reason}) — the signing key and the key baked into the build do not match.`,
    )
  }

  say(`signed ${filename} (${version})`)
  // This is reached only after the check, so a refused run hands on nothing.
  handOn({ signature })
})
