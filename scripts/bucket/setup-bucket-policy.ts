// Replaces the bucket's policy by one that opens the three public roots for reading, then proves
// from outside that it opens those and no more.

import { requireEnv, requireHttps } from '../lib/environment.ts'
import { type Log, Refusal, runStep } from '../lib/pipelineStep.ts'
import { BUCKET_ENV_VARS, type Bucket, openBucket, readPublicly } from './bucket.ts'
import { LEGAL_ROOT, MODELS_ROOT, RELEASES_ROOT } from './bucketLayout.ts'

/**
 * Each key becomes a statement's `Sid`. The policy and the public probes are both built from this
 * table, so a root added here is opened and probed alike.
 */
const ROOT_BY_STATEMENT = {
  PublicReadReleasesPrefixOnly: RELEASES_ROOT,
  PublicReadLegalPrefixOnly: LEGAL_ROOT,
  PublicReadModelsPrefixOnly: MODELS_ROOT,
}

// A missing key is refused under any policy, so each probe gets an object of its own to ask for.
const PRIVATE_CANARY = '__policy-probe-should-be-denied__'
const PUBLIC_CANARIES = Object.values(ROOT_BY_STATEMENT).map(
  (root) => `${root}/__policy-probe-should-be-public__`,
)

/**
 * Grants reading of single objects, not listing. The slash before the star matters: `releases/a`
 * is covered, but `releases-old/a` is not.
 */
function publicReadPolicy(bucketName: string) {
  return {
    Version: '2012-10-17',
    Statement: Object.entries(ROOT_BY_STATEMENT).map(([Sid, root]) => ({
      Sid,
      Effect: 'Allow',
      Principal: '*',
      Action: 's3:GetObject',
      Resource: `arn:aws:s3:::${bucketName}/${root}/*`,
    })),
  }
}

/**
 * Expects the policy to be in place already. The probes are written with the administrator's
 * credentials and read back without them, so the answers show what anyone gets. They stay in the
 * bucket, and the next run overwrites them.
 */
async function verifyPublicAccessScope(bucket: Bucket, base: string, say: Log['say']) {
  for (const key of [PRIVATE_CANARY, ...PUBLIC_CANARIES]) await bucket.putObject(key, 'canary')

  // This comes first because a bucket that is public as a whole would also pass the reads below.
  const outside = await readPublicly(`${base}/${PRIVATE_CANARY}`)
  if (outside.ok) {
    throw new Refusal(
      'FAILED: an object outside the public prefixes answered',
      `HTTP ${outside.status}. The bucket itself is likely set to "public" in`,
      "the storage provider's panel, which makes the prefix scoping above pointless. Set the",
      'bucket back to private, then re-run.',
    )
  }
  say(
    `check OK: anonymous read of an object outside every public prefix was denied (HTTP ${outside.status})`,
  )

  // Stops at the first root that cannot be read, and names its probe in the refusal.
  for (const key of PUBLIC_CANARIES) {
    const { ok, status } = await readPublicly(`${base}/${key}`)
    if (ok) continue
    throw new Refusal(
      `FAILED: anonymous read of "${key}" (expected public) returned HTTP`,
      `${status}. Check that the download domain / KELO_S3_PUBLIC_BASE_URL`,
      'actually fronts this',
      'bucket.',
    )
  }
  say('check OK: anonymous read of an object under each public prefix succeeded')
}

await runStep('bucket-policy', async ({ say }) => {
  const { env } = process
  // The settings are checked before the bucket is opened, so an incomplete environment changes
  // nothing.
  requireEnv(
    env,
    BUCKET_ENV_VARS,
    'cp .env.release.example .env.release, fill it, then:',
    '  set -a && source .env.release && set +a',
  )
  requireHttps(env, 'KELO_S3_ENDPOINT', 'KELO_S3_PUBLIC_BASE_URL', 'KELO_S3_DOWNLOAD_DOMAIN')

  const bucket = openBucket(env)
  const policy = publicReadPolicy(bucket.name)
  say(`applying to bucket "${bucket.name}":\n${JSON.stringify(policy, null, 2)}`)
  await bucket.putPolicy(JSON.stringify(policy))
  say('applied')
  // Shows the policy as the service returns it. It is printed for the reader and not compared with
  // the one sent.
  say(`bucket now reports: ${await bucket.getPolicy()}`)

  // The download domain comes first, because that is where installed copies read.
  const base = env.KELO_S3_DOWNLOAD_DOMAIN || env.KELO_S3_PUBLIC_BASE_URL
  // An empty value counts as unset. With neither address the policy is still applied and the step
  // still succeeds, but nothing is proved from outside.
  if (base) {
    await verifyPublicAccessScope(bucket, base, say)
  } else {
    say(
      'KELO_S3_DOWNLOAD_DOMAIN and KELO_S3_PUBLIC_BASE_URL unset — skipping the anonymous read checks',
    )
  }
  // Reached only when no check has thrown a refusal.
  say(
    `done — everything under "${RELEASES_ROOT}/", "${LEGAL_ROOT}/" and "${MODELS_ROOT}/" is now public to read`,
  )
})
