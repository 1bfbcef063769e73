// Publishes one legal document and proves it by reading it back.

import { hash } from 'node:crypto'
import fs from 'node:fs'
import { errorMessage, errorName } from '../../src/shared/errors.ts'
import { requireEnv, requireHttps } from '../lib/environment.ts'
import { Refusal, runStep } from '../lib/pipelineStep.ts'
import { BUCKET_ENV_VARS, type Bucket, openBucket } from './bucket.ts'
import {
  isLegalSlug,
  isPdfPath,
  LEGAL_SLUGS,
  type LegalSlug,
  legalKey,
  versionBumpWarning,
} from './legalDocs.ts'

const REQUIRED_ENV_VARS = [...BUCKET_ENV_VARS, 'KELO_S3_DOWNLOAD_DOMAIN']

/**
 * Browsers show the document instead of saving it. Caches may go on serving an older edition for
 * 300 seconds, which is five minutes.
 */
const HEADERS = {
  ContentType: 'application/pdf',
  ContentDisposition: 'inline',
  CacheControl: 'public, max-age=300',
}

/**
 * The empty defaults send missing arguments down the same path as wrong ones: no slug is an
 * invalid slug, and no path is a file that does not exist. The file is read only after all three
 * checks.
 */
function readArguments([slug = '', file = '']: string[]) {
  if (!isLegalSlug(slug)) {
    throw new Refusal(
      `invalid or missing slug: "${slug}"`,
      `expected one of: ${LEGAL_SLUGS.join(', ')}`,
      'usage: node scripts/bucket/upload-legal-doc.ts <slug> <path-to-pdf>',
    )
  }
  if (!fs.existsSync(file)) throw new Refusal(`file not found: "${file}"`)
  if (!isPdfPath(file)) throw new Refusal(`not a .pdf file: "${file}"`)
  return { slug, document: fs.readFileSync(file) }
}

/**
 * Tells whether an already published edition would change. A first publication counts as no
 * change, since there is no earlier text that users could have agreed to. Any other failure is
 * passed on, which stops the run before it uploads.
 */
async function differsFromPublished(bucket: Bucket, slug: LegalSlug, document: Buffer) {
  try {
    return !document.equals(await bucket.getObject(legalKey(slug)))
  } catch (error) {
    if (errorName(error) === 'NoSuchKey') return false
    throw error
  }
}

/**
 * Compares the bytes themselves; the hashes only serve the message. The copy is read through the
 * storage endpoint, not the download domain, so a cached older edition cannot disturb the result.
 */
async function uploadAndVerify(bucket: Bucket, slug: LegalSlug, document: Buffer): Promise<void> {
  const key = legalKey(slug)
  await bucket.putObject(key, document, HEADERS)
  const uploaded = await bucket.getObject(key)
  if (uploaded.equals(document)) return
  throw new Refusal(
    `verify FAILED for "${slug}" (${key}):`,
    `  local sha256:    ${hash('sha256', document)}`,
    `  uploaded sha256: ${hash('sha256', uploaded)}`,
  )
}

await runStep('upload-legal-doc', async ({ args, say }) => {
  const { slug, document } = readArguments(args)
  // The domain is not used here, but a mistyped one should fail now and not on the website.
  requireEnv(process.env, REQUIRED_ENV_VARS)
  requireHttps(process.env, 'KELO_S3_ENDPOINT', 'KELO_S3_DOWNLOAD_DOMAIN')

  const bucket = openBucket(process.env)
  // Must come before the upload, which replaces the edition that this compares with.
  const reminder = versionBumpWarning(slug, await differsFromPublished(bucket, slug, document))
  try {
    await uploadAndVerify(bucket, slug, document)
  } catch (error) {
    // Without a reminder there is nothing to add, so the error goes on as it is.
    if (!reminder) throw error
    // The upload may have landed all the same, and a second run would then see no change.
    const failure = error instanceof Refusal ? error.lines : [`failed: ${errorMessage(error)}`]
    throw new Refusal(...failure, `NOTE — before retrying: ${reminder}`)
  }

  // On success the reminder goes to the normal output; after a failure it is part of the refusal
  // instead.
  if (reminder) say(reminder)
  say(`"${slug}" published and verified at ${legalKey(slug)}`)
})
