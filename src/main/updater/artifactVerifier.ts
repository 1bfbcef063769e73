import fs from 'node:fs'
import path from 'node:path'
import { errorCode } from '../../shared/errors.ts'
import type { UpdateInfo } from '../shell/nativeUpdates.ts'
import { readAtMost } from '../util/readAtMost.ts'
import {
  NO_PUBLIC_KEY,
  refusal,
  type SignatureCheck,
  sha512Base64,
  signatureFileName,
  verifySignedUpdate,
} from './signature.ts'

/** A fetch that hung would hold up every later request to install. */
const SIGNATURE_TIMEOUT_MS = 30_000
const SIGNATURE_MAX_BYTES = 4096

export type UpdateArtifactVerifier = (artifact: {
  version: string
  filename: string
  filePath: string
}) => Promise<SignatureCheck>

interface VerifierDeps {
  /** The current key, then the next. */
  publicKeys: string[]
  /** Holds the `app-update.yml` that the packager wrote. */
  resourcesDir: string
}

/** The feed's address in the text of an `app-update.yml`, without a trailing slash. */
function feedBaseUrlIn(config: string): string | undefined {
  return /^url:(.*)$/m.exec(config)?.[1]?.trim().replace(/\/+$/, '') || undefined
}

/** The empty text when the feed gives none, whatever the reason. */
async function fetchSignature(url: string): Promise<string> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), SIGNATURE_TIMEOUT_MS)
  try {
    const response = await fetch(url, { cache: 'no-store', signal: abort.signal })
    if (!response.ok || !response.body) return ''
    const body = await readAtMost(response.body, SIGNATURE_MAX_BYTES)
    return body?.toString().trim() ?? ''
  } catch {
    // Without a signature the installer is refused, so nothing passes for want of a network.
    return ''
  } finally {
    clearTimeout(timer)
    abort.abort()
  }
}

/** Checks the file on disk against the signature published beside it. Every doubt is a refusal. */
export function createUpdateArtifactVerifier(deps: VerifierDeps): UpdateArtifactVerifier {
  const { publicKeys, resourcesDir } = deps

  return async ({ version, filename, filePath }) => {
    if (publicKeys.length === 0) return refusal(NO_PUBLIC_KEY)

    const feed = await fs.promises
      .readFile(path.join(resourcesDir, 'app-update.yml'), 'utf8')
      .then(feedBaseUrlIn, () => undefined)
    if (!feed) return refusal('update feed URL unknown — cannot fetch the signature')

    const name = encodeURIComponent(signatureFileName(filename))
    const signature = await fetchSignature(`${feed}/${name}`)
    if (!signature) return refusal(`no signature published for ${filename}`)

    return sha512Base64(filePath).then(
      (sha512) => verifySignedUpdate({ version, filename, sha512 }, signature, publicKeys),
      (error: unknown) => refusal(`cannot read the download (${errorCode(error)})`),
    )
  }
}

function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    // A stray "%" is part of the name.
    return text
  }
}

/** The bare name of the Windows installer that a manifest offers. */
export function artifactFileNameFromUpdateInfo(info: UpdateInfo): string | undefined {
  const urls = info.files?.map(({ url }) => url) ?? []
  const url = urls.find((name) => name.toLowerCase().endsWith('.exe')) ?? urls[0] ?? info.path ?? ''
  return path.win32.basename(percentDecoded(url.slice(url.lastIndexOf('/') + 1))) || undefined
}
